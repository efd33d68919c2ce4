import { useAtomValue } from 'jotai';
import { useTranslation } from 'react-i18next';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { chooseModel, viewedModelAtom } from './model-choice.ts';
import styles from './model-select.module.css';
import { useModels } from './use-models.ts';

/** Selects the model for the conversation on view, or for new ones. */
export function ModelSelect() {
  const { t } = useTranslation('chat');
  const models = useModels();
  const conversationId = useAtomValue(viewingChatIdAtom);
  const model = useAtomValue(viewedModelAtom) ?? models[0]?.id;
  if (model === undefined) return null;
  return (
    <CompactSelect
      ariaLabel={t('model')}
      options={models.map(({ id, name }) => ({ value: id, label: name }))}
      value={model}
      onChange={(chosen) => chooseModel(conversationId, chosen)}
      className={styles.select}
    />
  );
}
