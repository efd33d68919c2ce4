/*
 * Renders the title and prompt inputs that creating and editing share, and checks their values on
 * submission. The inputs keep no state: they hand a whole new request to onChange, and the owner
 * passes it to checkedRequest before sending.
 */
import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { TextArea } from '#renderer/shared/components/controls/text-area.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';

/**
 * Both limits apply twice: as maxLength while typing, and as a cut in checkedRequest, because
 * maxLength does not shorten a value that was set by the program.
 */
const LONGEST_TITLE = 80;
const LONGEST_PROMPT = 20_000;

export interface JobRequest {
  title: string;
  prompt: string;
}

interface RequestFieldsProps {
  request: JobRequest;
  onChange: (request: JobRequest) => void;
  withPlaceholders?: boolean;
  dataUi: string;
}

/** The fields for the name of a job and the request to the agent. */
export function RequestFields({ request, onChange, withPlaceholders = false, dataUi }: RequestFieldsProps) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <>
      <TextField
        label={t('form.titleLabel')}
        placeholder={withPlaceholders ? t('form.titlePlaceholder') : undefined}
        maxLength={LONGEST_TITLE}
        data-ui={`${dataUi}.title-input`}
        value={request.title}
        onChange={(event) => onChange({ ...request, title: event.target.value })}
      />
      <TextArea
        label={t('form.promptLabel')}
        placeholder={withPlaceholders ? t('form.promptPlaceholder') : undefined}
        rows={5}
        maxLength={LONGEST_PROMPT}
        data-ui={`${dataUi}.prompt-input`}
        value={request.prompt}
        onChange={(event) => onChange({ ...request, prompt: event.target.value })}
      />
    </>
  );
}

/** The values to send to the service. If something is missing, shows what and returns undefined. */
export function checkedRequest(request: JobRequest, t: TFunction<'scheduledJobs'>): JobRequest | undefined {
  // Trimming comes first, so surrounding blanks do not use up the limit: ' Weekly ' becomes
  // 'Weekly', and a title of blanks becomes '' and counts as missing.
  const title = request.title.trim().slice(0, LONGEST_TITLE);
  const prompt = request.prompt.trim().slice(0, LONGEST_PROMPT);
  if (title && prompt) return { title, prompt };
  // Only one gap is reported at a time, the title first if both are missing.
  toast.error(t(title ? 'form.promptRequired' : 'form.titleRequired'));
  return undefined;
}
