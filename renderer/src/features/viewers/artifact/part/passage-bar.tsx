/*
 * Attaches selected text, one slide or the whole file to the next question. Selected text comes
 * first; the choice between slide and whole file is offered, and counts, while nothing is
 * selected. The form around the controls triggers attaching, and attachFile takes the result.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Segments } from '#renderer/shared/components/controls/segments.tsx';
import { type ArtifactFile, attachFile } from './attach-file.ts';
import styles from './part-bar.module.css';
import { PartBar } from './part-bar.tsx';
import { readPassage, useSelectedText } from './use-selected-text.ts';

interface PassageBarProps {
  file: ArtifactFile;
  content: HTMLElement | null;
  /** The slide on view, in a presentation. */
  slide?: number;
}

type Scope = 'slide' | 'whole';

/** Takes the selected text as the part to change. Without a selection it is the slide on view or the whole file. */
export function PassageBar({ file, content, slide }: PassageBarProps) {
  const { t } = useTranslation('chat');
  const text = useSelectedText(content);
  // Without a slide number this has no effect, as the whole file is attached then.
  const [scope, setScope] = useState<Scope>('slide');
  const slideName = t('fileRevisionSlide', { number: slide });

  const attach = () => {
    // The passage is read from the content at the moment of attaching, while its text is the one
    // that the bar shows.
    const part = readPassage(content);
    if (part) attachFile(file, { part, text });
    else if (slide === undefined || scope === 'whole') attachFile(file);
    else {
      // For slide 3 this finds the pieces of text inside the element whose data-page-number is 3.
      // If there are none, the slide is attached with an empty text.
      const lines = content?.querySelectorAll(
        `[data-page-number="${slide}"] .textLayer [role="presentation"]`,
      );
      const shown = [...(lines ?? [])].map(({ textContent }) => textContent.trim());
      attachFile(file, {
        part: { kind: 'slide', number: slide },
        name: slideName,
        text: shown.filter(Boolean).join('\n'),
      });
    }
  };
  return (
    <PartBar onAttach={attach}>
      {text && <span className={styles.passage}>“{text.slice(0, 200)}”</span>}
      {!text && slide !== undefined && (
        <Segments<Scope>
          label={t('fileRevisionScope')}
          labelHidden
          options={[
            { value: 'slide', label: slideName },
            { value: 'whole', label: t('fileRevisionWhole') },
          ]}
          value={scope}
          onChange={setScope}
        />
      )}
      {!text && (
        <span className={styles.hint}>
          {slide === undefined && `${t('fileRevisionWhole')} · `}
          {t('fileRevisionSelectText')}
        </span>
      )}
    </PartBar>
  );
}
