import type { Components } from 'react-markdown';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import { AnswerLink, answerUrls } from './answer-link.tsx';
import styles from './answer-text.module.css';
import { bindReferences } from './bind-references.ts';

/** In characters. In longer answers, the browser lays out only the parts near the view. */
const LONG = 10_000;

const components: Components = { a: AnswerLink };
const remarkPlugins = [bindReferences];

export function AnswerText({ content, isGrowing }: { content: string; isGrowing: boolean }) {
  return (
    <MarkdownRenderer
      className={content.length > LONG ? styles.long : undefined}
      text={content}
      isGrowing={isGrowing}
      components={components}
      remarkPlugins={remarkPlugins}
      urlTransform={answerUrls}
    />
  );
}
