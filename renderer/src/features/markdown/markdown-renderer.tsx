import { memo, type ReactNode, type Ref, useMemo } from 'react';
import { type Components, defaultUrlTransform, type UrlTransform } from 'react-markdown';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize from 'rehype-sanitize';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import type { PluggableList } from 'unified';
import type { TextRange } from '#shared/service-api/conversations.ts';
import { pairedTags, pairRawHtmlTags } from './html/raw-tags.ts';
import { markdownSanitizeSchema } from './html/sanitize-schema.ts';
import { followTextDirection } from './html/text-direction.ts';
import { MarkdownImage } from './markdown-image.tsx';
import { MarkdownLink } from './markdown-link.tsx';
import styles from './markdown-renderer.module.css';
import { type HtmlStage, MarkdownSection } from './markdown-section.tsx';
import { useMathRendering } from './math-rendering.ts';
import { repairAutolinks } from './syntax/autolink-repair.ts';
import { markDisplayMath, tokenizeExtendedMath } from './syntax/extended-math.ts';
import { splitSections } from './syntax/split-sections.ts';
import { withoutStrikethrough } from './syntax/without-strikethrough.ts';
import { byteRangesToCodeUnitRanges, rangesWithin } from './text-ranges.ts';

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
  /** Blocks show the numbers of their lines, of which the first has this one. */
  firstLine?: number;
  /** More is to come, behind a caret. False for a text that is complete by now; others never grow. */
  isGrowing?: boolean;
}

const embeddedImage = /^data:image\/(?:png|jpeg|jpg|gif|webp|svg\+xml);base64,/i;

const keepEmbeddedImages: UrlTransform = (url, key) =>
  key === 'src' && embeddedImage.test(url) ? url : defaultUrlTransform(url);

const htmlParsing: PluggableList = [rehypeRaw, [rehypeSanitize, markdownSanitizeSchema]];

/** Those that a document's own HTML can become. */
const documentElements = new Set(markdownSanitizeSchema.tagNames);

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
  firstLine,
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
      after: [...(rehypePlugins ?? []), ...mathRendering, pairRawHtmlTags, followTextDirection],
    }),
    [allowHtml, rehypePlugins, mathRendering],
  );

  // The less is drawn anew with each word, the better.
  const sectionLength = isGrowing === undefined ? undefined : 0;
  const sections = useMemo(
    () => splitSections(text, { sectionLength, htmlElements: allowHtml ? documentElements : pairedTags }),
    [text, sectionLength, allowHtml],
  );
  const cited = useMemo(
    () => byteRangesToCodeUnitRanges(text, sourceHighlightRanges ?? []),
    [text, sourceHighlightRanges],
  );

  const allComponents = useMemo(() => ({ ...ownComponents, ...components }), [components]);

  return (
    <div ref={containerRef} className={`markdown-container ${styles.container} ${className}`}>
      {sections.map(({ start, text: section, definitions }, i) => (
        <MarkdownSection
          key={start}
          text={section}
          definitions={definitions}
          cited={rangesWithin(cited, start, section.length)}
          firstLine={firstLine && firstLine + text.slice(0, start).split('\n').length - 1}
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
