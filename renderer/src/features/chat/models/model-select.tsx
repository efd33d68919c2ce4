import { useAtomValue } from 'jotai';
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import selectStyles from '#renderer/shared/components/controls/compact-select.module.css';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { Menu, type MenuItem } from '#renderer/shared/components/menu/menu.tsx';
import type { AnswerMode } from '#shared/service-api/conversations.ts';
import { chooseAnswerMode, chooseModel, viewedAnswerModeAtom, viewedModelAtom } from './model-choice.ts';
import styles from './model-select.module.css';
import { modelOf, useModels } from './use-models.ts';

/** The last part of the keys of each mode's texts. */
const names = { fast: 'Fast', standard: 'Standard', thorough: 'Thorough', deep: 'Deep' } as const;

/** Selects who answers the conversation on view or new ones, and with how much work. */
export function ModelSelect() {
  const { t } = useTranslation('chat');
  const models = useModels();
  const conversationId = useAtomValue(viewingChatIdAtom);
  const model = modelOf(models, useAtomValue(viewedModelAtom));
  const mode = useAtomValue(viewedAnswerModeAtom);
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  if (!model) return null;
  if (models.every(({ answer_modes: modes }) => !modes))
    return (
      <CompactSelect
        ariaLabel={t('model')}
        options={models.map(({ id, name }) => ({ value: id, label: name }))}
        value={model.id}
        onChange={(chosen) => chooseModel(conversationId, chosen)}
        className={styles.select}
      />
    );

  const { answer_modes: modes = [] } = model;
  const items: MenuItem[] = [];
  if (modes.length > 0) items.push({ type: 'heading', key: 'modes', label: t('answerMode') });
  for (const each of modes)
    items.push({
      type: 'item',
      key: each,
      label: <ModeLabel mode={each} />,
      checked: each === mode,
      onSelect: () => chooseAnswerMode(conversationId, each),
    });
  if (models.length > 1) {
    items.push({ type: 'divider', key: 'divider' }, { type: 'heading', key: 'models', label: t('model') });
    for (const { id, name } of models)
      items.push({
        type: 'item',
        key: `model ${id}`,
        label: name,
        checked: id === model.id,
        onSelect: () => chooseModel(conversationId, id),
      });
  }
  const shown = modes.includes(mode) ? t(`answerMode${names[mode]}`) : model.name;
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        className={`${selectStyles.button} ${styles.button}`}
        aria-label={modes.includes(mode) ? t('answerModeSelected', { mode: shown }) : t('model')}
        aria-description={modes.includes(mode) ? undefined : shown}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={selectStyles.current}>{shown}</span>
        <ChevronDown size={14} aria-hidden="true" />
      </button>
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        triggerRef={buttonRef}
        side="top"
        align="end"
        label={t('answerMode')}
        anchor={buttonRef.current?.getBoundingClientRect() ?? { x: 0, y: 0 }}
        className={styles.menu}
        items={items}
      />
    </>
  );
}

function ModeLabel({ mode }: { mode: AnswerMode }) {
  const { t } = useTranslation('chat');
  const name = names[mode];
  return (
    <span className={styles.mode}>
      <strong>{t(`answerMode${name}`)}</strong>
      <span title={t(`answerMode${name}TimeHint`)}>{t(`answerMode${name}Time`)}</span>
      <small>{t(`answerMode${name}Desc`)}</small>
    </span>
  );
}
