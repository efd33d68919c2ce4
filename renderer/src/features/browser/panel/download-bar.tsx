import { Download } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { OfferedDownload } from '#shared/embedded-browser/offered-download.ts';
import { answerDownload } from '../tabs/tab-pages.ts';
import { QuestionBar } from './question-bar.tsx';

interface DownloadBarProps {
  tabId: string;
  download: OfferedDownload;
}

/** Asks whether the page may save a file for which the user has not clicked. */
export function DownloadBar({ tabId, download: { name, host } }: DownloadBarProps) {
  const { t } = useTranslation('content', { keyPrefix: 'mainContent.browser.download' });
  return (
    <QuestionBar
      name="download"
      label={t('accept')}
      icon={<Download size={16} aria-hidden="true" />}
      allow={t('accept')}
      decline={t('refuse')}
      onAnswer={(isAccepted) => void answerDownload(tabId, isAccepted)}
    >
      {t('question', { host })} <b>{name}</b>
    </QuestionBar>
  );
}
