import { memo, type ReactNode, type Ref, useMemo } from 'react';
import Markdown, { type Components, defaultUrlTransform, type UrlTransform } from 'react-markdown';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize from 'rehype-sanitize';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import type { PluggableList } from 'unified';
import type { TextRange } from '#shared/service-api/conversations.ts';
import { appendCaret } from './html/caret.ts';
import { pairRawHtmlTags } from './html/raw-tags.ts';
import { markdownSanitizeSchema } from './html/sanitize-schema.ts';
import { citationSourceHighlight } from './html/source-highlight.ts';
import { MarkdownImage } from './markdown-image.tsx';
import { MarkdownLink } from './markdown-link.tsx';
import styles from './markdown-renderer.module.css';
import { useMathRendering } from './math-rendering.ts';
import { repairAutolinks } from './syntax/autolink-repair.ts';
import { markDisplayMath, tokenizeExtendedMath } from './syntax/extended-math.ts';
import { finishLine } from './syntax/finish-line.ts';
import { type MarkdownSection, splitSections } from './syntax/split-sections.ts';
import { withoutStrikethrough } from './syntax/without-strikethrough.ts';
import { byteRangesToCodeUnitRanges, type CodeUnitRange } from './text-ranges.ts';

interface MarkdownRendererProps {
  text: string;
  /** Raw HTML becomes elements, sanitised. Otherwise only harmless tags do, and the rest shows as text. */
  allowHtml?: boolean;
  /** What renders given tags. */
  components?: Components;
  /** Run after the built-in ones of the markdown's stage. */
  remarkPlugins?: PluggableList;
  /** Run after the highlight and before formulas are drawn. */
  rehypePlugins?: PluggableList;
  /** Tildes stay as they are. */
  disableStrikethrough?: boolean;
  /** Rewrites or rejects each address. */
  urlTransform?: UrlTransform;
  containerRef?: Ref<HTMLDivElement>;
  /** Stands behind the text in the container, which it can be placed by. */
  overlay?: ReactNode;
  className?: string;
  /** Cited ranges of the text, which are marked. */
  sourceHighlightRanges?: readonly TextRange[];
  /** More is to come, behind a caret. False for a text that is complete by now; others never grow. */
  isGrowing?: boolean;
}

const embeddedImage = /^data:image\/(?:png|jpeg|jpg|gif|webp|svg\+xml);base64,/i;

const keepEmbeddedImages: UrlTransform = (url, key) =>
  key === 'src' && embeddedImage.test(url) ? url : defaultUrlTransform(url);

const htmlParsing: PluggableList = [rehypeRaw, [rehypeSanitize, markdownSanitizeSchema]];

const ownComponents: Components = { a: MarkdownLink, img: MarkdownImage };

/** Shows markdown: documents, answers, and whatever else is written in it. */
export const MarkdownRenderer = memo(function MarkdownRenderer({
  text,
  allowHtml = false,
  components,
  remarkPlugins,
  rehypePlugins,
  disableStrikethrough = false,
  urlTransform = allowHtml ? keepEmbeddedImages : defaultUrlTransform,
  containerRef,
  overlay,
  className = '',
  sourceHighlightRanges,
  isGrowing,
}: MarkdownRendererProps) {
  const mathRendering = useMathRendering(text);

  const markdownStage = useMemo<PluggableList>(
    () => [
      remarkGfm,
      remarkCjkFriendly,
      [remarkMath, { singleDollarTextMath: false }],
      tokenizeExtendedMath,
      ...(disableStrikethrough ? [withoutStrikethrough] : []),
      ...(remarkPlugins ?? []),
      repairAutolinks,
      markDisplayMath,
    ],
    [disableStrikethrough, remarkPlugins],
  );

  const htmlStage = useMemo<HtmlStage>(
    () => ({
      before: allowHtml ? htmlParsing : [],
      after: [...(rehypePlugins ?? []), ...mathRendering, pairRawHtmlTags],
    }),
    [allowHtml, rehypePlugins, mathRendering],
  );

  // The less is drawn anew with each word, the better.
  const sectionLength = isGrowing === undefined ? undefined : 0;
  const sections = useMemo(
    () =>
      withCited(
        splitSections(text, sectionLength),
        byteRangesToCodeUnitRanges(text, sourceHighlightRanges ?? []),
      ),
    [text, sectionLength, sourceHighlightRanges],
  );

  const allComponents = useMemo(() => ({ ...ownComponents, ...components }), [components]);

  return (
    <div ref={containerRef} className={`markdown-container ${styles.container} ${className}`}>
      {sections.map(({ start, text, cited }, i) => (
        <Section
          key={start}
          text={text}
          cited={cited}
          isGrowing={isGrowing && i === sections.length - 1}
          markdownStage={markdownStage}
          htmlStage={htmlStage}
          components={allComponents}
          urlTransform={urlTransform}
        />
      ))}
      {overlay}
    </div>
  );
});

interface SectionProps {
  text: string;
  cited?: readonly CodeUnitRange[];
  isGrowing?: boolean;
  markdownStage: PluggableList;
  htmlStage: HtmlStage;
  components: Components;
  urlTransform: UrlTransform;
}

/** What runs on the HTML tree before and after the highlight. */
interface HtmlStage {
  before: PluggableList;
  after: PluggableList;
}

const Section = memo(function Section({
  text,
  cited,
  isGrowing = false,
  markdownStage,
  htmlStage: { before, after },
  ...output
}: SectionProps) {
  const highlight: PluggableList = cited ? [[citationSourceHighlight, cited]] : [];
  const caret: PluggableList = isGrowing ? [[appendCaret, { className: styles.caret }]] : [];
  return (
    <Markdown
      remarkPlugins={markdownStage}
      rehypePlugins={[...before, ...highlight, ...after, ...caret]}
      {...output}
    >
      {isGrowing ? finishLine(text) : text}
    </Markdown>
  );
});

/** The cited ranges of each section, counted from its beginning; none for the many that have none. */
function withCited(sections: readonly MarkdownSection[], ranges: readonly CodeUnitRange[]) {
  return sections.map(({ text, start }) => {
    const cited = ranges
      .filter((range) => range.start < start + text.length && range.end > start)
      .map((range) => ({ start: range.start - start, end: range.end - start }));
    return { text, start, cited: cited.length > 0 ? cited : undefined };
  });
}
