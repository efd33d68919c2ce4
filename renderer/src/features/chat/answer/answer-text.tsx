import type { Components } from 'react-markdown';
import { MarkdownRenderer } from '#renderer/features/markdown/markdown-renderer.tsx';
import { AnswerLink, answerUrls } from './answer-link.tsx';

const components: Components = { a: AnswerLink };

/** The words of an answer. */
export function AnswerText({ content, isGrowing }: { content: string; isGrowing: boolean }) {
  return (
    <MarkdownRenderer
      text={content}
      isGrowing={isGrowing}
      components={components}
      urlTransform={answerUrls}
    />
  );
}
