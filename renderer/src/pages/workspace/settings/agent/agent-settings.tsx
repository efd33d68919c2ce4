import { atom, useAtom } from 'jotai';
import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextArea } from '#renderer/shared/components/controls/text-area.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { errorText } from '#renderer/shared/errors/error-text.ts';
import { MAX_INSTRUCTIONS } from '#shared/service-api/instructions.ts';
import { Remark } from '../remark.tsx';
import { SettingsSection } from '../settings-section.tsx';
import styles from './agent-settings.module.css';
import { saveInstructions, useInstructions } from './instructions-api.ts';

/** What was typed and is not saved yet. It is still there when the settings open again. */
const typedAtom = atom<string | null>(null);

/** What the user wants of every answer. */
export function AgentSettings() {
  const { t } = useTranslation('settings', { keyPrefix: 'agent' });
  return (
    <SettingsSection title={t('instructionsTitle')} introduction={t('instructionsHelp')}>
      <InstructionsForm />
    </SettingsSection>
  );
}

function InstructionsForm() {
  const { t } = useTranslation('settings');
  const remarkId = useId();
  const query = useInstructions();
  const [typed, setTyped] = useAtom(typedAtom);
  const [isSaving, setIsSaving] = useState(false);

  if (hasFailed(query))
    return (
      <Failure
        title={errorText(query.error)}
        onRetry={() => void query.refetch()}
        retrying={query.isFetching}
      />
    );
  if (!query.data) return <Pending />;
  const { text: saved, remark } = query.data;
  const text = typed ?? saved;
  const isChanged = text.trim() !== saved;

  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!isChanged || isSaving) return;
    setIsSaving(true);
    try {
      await saveInstructions({ text });
      // Whatever was typed meanwhile is yet to be saved.
      setTyped((latest) => (latest === text ? null : latest));
      toast.success(t('agent.saved'));
    } catch (error) {
      toast.error(errorText(error));
    }
    setIsSaving(false);
  };
  return (
    <form className={styles.form} onSubmit={save}>
      <TextArea
        label={t('agent.instructionsTitle')}
        labelHidden
        placeholder={t('agent.instructionsPlaceholder')}
        aria-describedby={remark && remarkId}
        maxLength={MAX_INSTRUCTIONS}
        rows={8}
        value={text}
        onChange={(event) => setTyped(event.target.value)}
      />
      {remark && !isChanged && <Remark id={remarkId}>{remark}</Remark>}
      <Button
        type="submit"
        variant="primary"
        className={styles.save}
        disabled={!isChanged}
        loading={isSaving}
      >
        {t('save')}
      </Button>
    </form>
  );
}
