import { useTranslation } from 'react-i18next';
import { type ArtifactFile, attachFile } from './attach-file.ts';
import styles from './part-bar.module.css';
import { PartBar } from './part-bar.tsx';
import { readPassage, useSelectedText } from './use-selected-text.ts';

/** Takes the selected text as the part to change. Without a selection it is the whole file. */
export function PassageBar({ file, content }: { file: ArtifactFile; content: HTMLElement | null }) {
  const { t } = useTranslation('chat');
  const text = useSelectedText(content);
  const attach = () => {
    const part = readPassage(content);
    attachFile(file, part && { part, text });
  };
  return (
    <PartBar onAttach={attach}>
      <span className={styles.passage} data-whole={!text || undefined}>
        {text ? `“${text.slice(0, 200)}”` : t('fileRevisionWhole')}
      </span>
    </PartBar>
  );
}
