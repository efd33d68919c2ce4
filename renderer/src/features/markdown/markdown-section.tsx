/*
 * Draws one section of markdown by way of react-markdown. A growing text first has its last line
 * finished, then a long table or paragraph is split, and each piece is parsed by itself. The
 * pieces are memoised, so a change at the end leaves the earlier ones alone as long as their props
 * stay the same objects. Text that nests too deeply or fails to draw falls back to its source.
 */
import { Fragment, memo, type ReactNode, useMemo } from 'react';
import Markdown, { type Components, type UrlTransform } from 'react-markdown';
import type { PluggableList } from 'unified';
import { ErrorCatcher } from '#renderer/shared/diagnostics/error-catcher.tsx';
import { appendCaret } from './html/caret.ts';
import { numberLines } from './html/line-numbers.ts';
import { citationSourceHighlight } from './html/source-highlight.ts';
import styles from './markdown-renderer.module.css';
import { finishLine } from './syntax/finish-line.ts';
import { isTooDeep } from './syntax/is-too-deep.ts';
import { type LongBlock, splitLongBlock } from './syntax/split-long-block.ts';
import { type CodeUnitRange, rangesWithin } from './text-ranges.ts';

export interface SectionProps {
  text: string;
  /** Of links. They are parsed with the text and show nothing. */
  definitions: string;
  cited?: readonly CodeUnitRange[];
  /** The number of the text's first line, where lines are numbered. */
  firstLine?: number;
  isGrowing?: boolean;
  markdownStage: PluggableList;
  htmlStage: HtmlStage;
  components: Components;
  urlTransform: UrlTransform;
}

/** What runs on the HTML tree before and after the highlight. */
export interface HtmlStage {
  before: PluggableList;
  after: PluggableList;
}

/** A part of a text, which is drawn anew only when it changes itself. What can't be drawn shows as it is written. */
export const MarkdownSection = memo(function MarkdownSection({ text, isGrowing, ...rest }: SectionProps) {
  const source = isGrowing ? finishLine(text) : text;
  const longBlock = useMemo(() => splitLongBlock(source), [source]);
  return (
    <ErrorCatcher name="markdown" fallback={() => <SourceText text={text} />}>
      {longBlock ? (
        <LongBlockView {...rest} {...longBlock} isGrowing={isGrowing} />
      ) : (
        <ParsedMarkdown {...rest} text={source} isGrowing={isGrowing} />
      )}
    </ErrorCatcher>
  );
});

function SourceText({ text }: { text: string }) {
  return <p className={styles.source}>{text.trim()}</p>;
}

/**
 * Stands in for the table element of each part, so that the rows land in the one table around all
 * parts. Nothing, below, hides the heads that later parts repeat.
 */
const Content = ({ children }: { children?: ReactNode }) => children;
const Nothing = () => null;

/** Parsed in parts, and shown as the one table or paragraph that they are. */
function LongBlockView({
  kind,
  parts,
  cited = [],
  firstLine,
  isGrowing,
  components,
  ...rest
}: Omit<SectionProps, 'text'> & LongBlock) {
  // Kept between renders, since new component objects would defeat the memo of ParsedMarkdown. A
  // part's paragraph becomes a span because HTML allows no paragraph within another.
  const partComponents = useMemo(() => {
    const first: Components = { ...components, ...(kind === 'table' ? { table: Content } : { p: 'span' }) };
    return { first, later: { ...first, thead: Nothing } };
  }, [kind, components]);

  const content = parts.map(({ text, start }, i) => (
    <Fragment key={start}>
      {i > 0 && kind === 'paragraph' && '\n'}
      <ParsedMarkdown
        {...rest}
        text={text}
        cited={rangesWithin(cited, start, text.length)}
        firstLine={i === 0 ? firstLine : undefined}
        components={i === 0 ? partComponents.first : partComponents.later}
      />
    </Fragment>
  ));
  // The parts are not told that they grow, so a single caret follows the whole block. Behind a
  // table it stands outside, where a span is allowed.
  const caret = isGrowing && <span className={styles.caret} />;
  return kind === 'table' ? (
    <>
      <table>{content}</table>
      {caret}
    </>
  ) : (
    <p>
      {content}
      {caret}
    </p>
  );
}

const ParsedMarkdown = memo(function ParsedMarkdown({
  text,
  definitions,
  cited,
  firstLine,
  isGrowing = false,
  markdownStage,
  htmlStage: { before, after },
  ...output
}: SectionProps) {
  if (isTooDeep(text)) return <SourceText text={text} />;
  // These steps come after the sanitiser, which would otherwise judge what they add, and before
  // formulas are drawn, while their source is still plain text.
  const highlight: PluggableList = cited ? [[citationSourceHighlight, cited]] : [];
  const numbers: PluggableList = firstLine ? [[numberLines, firstLine]] : [];
  const caret: PluggableList = isGrowing ? [[appendCaret, { className: styles.caret }]] : [];
  // The definitions follow the text, so they do not shift the offsets and lines that the highlight
  // and the numbers rely on.
  return (
    <Markdown
      remarkPlugins={markdownStage}
      rehypePlugins={[...before, ...highlight, ...numbers, ...after, ...caret]}
      {...output}
    >
      {text + definitions}
    </Markdown>
  );
});
