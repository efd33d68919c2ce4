/*
 * Renders the comparison of two canvas versions, either merged on one page or as two pages side by
 * side. `useCanvasDiff` gets the rows asynchronously; they are then reduced to the chosen scope
 * and rendered in growing portions. Blocks and table cells both go through `linesOf`, which
 * decides what a page shows of a text, so the two layouts differ mainly there. The rows are the
 * same for both pages, and a page that lacks a text still renders an empty line for it.
 */
import { createElement, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { areaLog } from '#shared/log/area-log.ts';
import page from '../page/canvas-page.module.css';
import styles from './canvas-diff-viewer.module.css';
import { type CanvasDiffRow, type DiffBlockRow, diffCanvasHtml } from './diff-canvas.ts';
import type { DiffLayout } from './diff-options.tsx';
import type { CanvasDiffCell, DiffTableRow } from './diff-tables.ts';
import type { DiffTextPart } from './diff-text.ts';
import { countDiffChanges, type DiffChangeCounts, type DiffScope, selectDiffScope } from './diff-view.ts';

const log = areaLog('CANVAS');

interface Props {
  beforeContent: string | null;
  afterContent: string | null;
  scope?: DiffScope;
  layout?: DiffLayout;
}

/** The version that a page shows; "both" if there is only one page. */
type Side = 'both' | 'before' | 'after';

/** Shows the changes between two versions of a canvas. */
export function CanvasDiffViewer({ beforeContent, afterContent, scope = 'full', layout }: Props) {
  const { t } = useTranslation();
  const { rows, hasFailed } = useCanvasDiff(beforeContent, afterContent);
  // Counted from the whole comparison, so the summary depends neither on the scope nor on how many
  // rows are rendered so far.
  const counts = useMemo(() => countDiffChanges(rows ?? []), [rows]);
  // `useInPortions` recognizes a list by its identity. Without the memo, each render would pass a
  // new list and start again at the first portion, so a long list would never be completed.
  const all = useMemo(() => selectDiffScope(rows ?? [], scope), [rows, scope]);
  const shown = useInPortions(all);
  const hasBoth = beforeContent !== null && afterContent !== null;
  // This has to come before the check for missing rows: `rows` is also null after a failure or
  // without a baseline, and the pending state would then never end.
  if (!hasBoth || hasFailed) {
    return (
      <p className={styles.empty} data-ui="canvas-diff-viewer.empty">
        {t(hasBoth ? 'canvas.versionPreviewFailed' : 'canvas.versionDiffNoBaseline')}
      </p>
    );
  }
  if (!rows) {
    return (
      <div className={styles.empty}>
        <Pending />
      </div>
    );
  }
  const isChanged = counts.changed + counts.inserted + counts.deleted > 0;
  const isSplit = layout === 'split';
  // Each side renders the same rows in the same order, and picks its own text from them.
  const sides: readonly Side[] = isSplit ? ['before', 'after'] : ['both'];
  return (
    <div className={styles.viewer} data-ui="canvas-diff-viewer.root">
      <div className={styles.summary} data-ui="canvas-diff-viewer.summary">
        {t('canvas.versionDiffSummary')}
        <ChangeCounts counts={counts} />
      </div>
      <div
        className={`${page.desk} ${styles.document}`}
        data-layout={isSplit ? 'split' : 'unified'}
        data-ui={isSplit ? 'canvas-diff-viewer.split-document' : 'canvas-diff-viewer.document'}
      >
        {isChanged || !isSplit ? (
          sides.map((side) => (
            <div key={side} className={page.page}>
              {isChanged
                ? shown.map((row) =>
                    row.type === 'hidden' ? (
                      <p key={row.id} className={styles.hidden} data-ui="canvas-diff-viewer.hidden-rows">
                        {t('canvas.versionDiffHiddenRows', { count: row.count })}
                      </p>
                    ) : (
                      <DiffRow key={row.id} row={row.node} side={side} />
                    ),
                  )
                : t('canvas.versionDiffNoChanges')}
            </div>
          ))
        ) : (
          <p className={styles.empty}>{t('canvas.versionDiffNoChanges')}</p>
        )}
      </div>
    </div>
  );
}

const PORTION = 100;

/** Returns the beginning of a long list at once, and adds the rest frame by frame. */
function useInPortions<Item>(items: readonly Item[]): readonly Item[] {
  // The count is stored with the list it belongs to, so that a count reached for an earlier list
  // isn't applied to a new one.
  const [{ of, count }, setShown] = useState({ of: items, count: PORTION });
  // A new list starts at the first portion in the very render in which it arrives. With 250 items,
  // successive renders have a count of 100, 200 and 300, and the slice ends at 250.
  const current = of === items ? count : PORTION;
  useEffect(() => {
    if (current >= items.length) return;
    const frame = requestAnimationFrame(() => setShown({ of: items, count: current + PORTION }));
    // Drops the scheduled step if the list changes or the component unmounts.
    return () => cancelAnimationFrame(frame);
  }, [items, current]);
  return items.slice(0, current);
}

interface CanvasDiff {
  /** Null until the comparison is done. */
  rows: CanvasDiffRow[] | null;
  /**
   * Tells a failed comparison from one that is still running, since `rows` is null in both cases.
   */
  hasFailed?: boolean;
}

/**
 * Compares the two versions again whenever one of them changes. If either is null, nothing is
 * compared and `rows` stays null, which callers have to tell apart from a running comparison
 * themselves.
 */
export function useCanvasDiff(before: string | null, after: string | null): CanvasDiff {
  const [diff, setDiff] = useState<CanvasDiff>({ rows: null });
  useEffect(() => {
    // Removes the rows of the previous pair, so that they aren't shown as the result for the new
    // one while it is compared.
    setDiff({ rows: null });
    if (before === null || after === null) return;
    // Comparisons can't be cancelled and may finish in a different order than they began. The
    // cleanup clears this flag, so a late result for an earlier pair is ignored.
    let isCurrent = true;
    const show = (result: CanvasDiff) => isCurrent && setDiff(result);
    diffCanvasHtml(before, after).then(
      (rows) => show({ rows }),
      (error) => {
        log.error('버전을 비교하지 못함', error);
        show({ rows: null, hasFailed: true });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [before, after]);
  return diff;
}

export function ChangeCounts({ counts }: { counts: DiffChangeCounts }) {
  const { t } = useTranslation();
  return (
    <span className={styles.counts}>
      <StateLabel tone="late">{`${t('canvas.versionDiffChanged')} ${counts.changed}`}</StateLabel>
      <StateLabel tone="good">{`${t('canvas.versionDiffAdded')} ${counts.inserted}`}</StateLabel>
      <StateLabel tone="bad">{`${t('canvas.versionDiffDeleted')} ${counts.deleted}`}</StateLabel>
    </span>
  );
}

/**
 * Hidden rows don't get here; the viewer renders them itself.
 */
function DiffRow({ row, side }: { row: CanvasDiffRow; side: Side }) {
  return row.type === 'block' ? <Block row={row} side={side} /> : <Table row={row} side={side} />;
}

/**
 * There is no `replace` here: a replaced text becomes either one `equal` line with marked parts,
 * or a deleted line and an inserted one.
 */
type Line = { kind: 'equal' | 'insert' | 'delete'; content: string | DiffTextPart[] };

/**
 * The lines in which a page shows a text. If too much of it has changed, a single page has the old text above the new.
 */
function linesOf(
  {
    kind,
    beforeText,
    afterText,
    textParts,
  }: Pick<DiffBlockRow, 'kind' | 'beforeText' | 'afterText' | 'textParts'>,
  side: Side,
): Line[] {
  if (side === 'both') {
    // `afterText` is null for a deletion, so the old text is used there.
    if (kind !== 'replace') return [{ kind, content: afterText ?? beforeText ?? '' }];
    if (textParts) return [{ kind: 'equal', content: textParts }];
    return [
      { kind: 'delete', content: beforeText ?? '' },
      { kind: 'insert', content: afterText ?? '' },
    ];
  }
  // The one kind of change that this page can show: deletions on the old page, insertions on the
  // new one.
  const own = side === 'before' ? 'delete' : 'insert';
  const isChanged = kind === own || kind === 'replace';
  // Leaves out what belongs to the other page. For the parts equal "a ", delete "b" and insert
  // "c", the old page shows "a b" and the new one "a c".
  if (textParts) {
    return [
      { kind: 'equal', content: textParts.filter((part) => part.kind === 'equal' || part.kind === own) },
    ];
  }
  // An inserted text is null on the old page, as a deleted one is on the new page. It becomes an
  // empty, unmarked line that holds the place of the row.
  return [{ kind: isChanged ? own : 'equal', content: (side === 'before' ? beforeText : afterText) ?? '' }];
}

/**
 * A row can give two elements on a single page. The kind is enough as a key, because those two are
 * always one `delete` and one `insert`.
 */
function Block({ row, side }: { row: DiffBlockRow; side: Side }) {
  return linesOf(row, side).map(({ kind, content }) => {
    const text = createElement(
      row.tagName,
      {
        key: kind,
        className: styles.block,
        'data-diff-kind': kind,
        'data-ui': 'canvas-diff-viewer.block',
      },
      <Content content={content} />,
    );
    if (row.tagName !== 'li') return text;
    // On a single page, a deleted line keeps the number from the old version, while all other
    // lines have the number from the new one.
    const isOld = side === 'before' || (side === 'both' && kind === 'delete');
    const number = isOld ? row.beforeNumber : row.afterNumber;
    // Blocks without text never become rows, so empty content means that this version doesn't have
    // the item.
    const className = content === '' ? styles.absent : undefined;
    // Each item gets a list of its own, so `start` has to carry its number. Items without a number
    // are bullets.
    return number === null ? (
      <ul key={kind} className={className}>
        {text}
      </ul>
    ) : (
      <ol key={kind} start={number} className={className}>
        {text}
      </ol>
    );
  });
}

function Table({ row, side }: { row: DiffTableRow; side: Side }) {
  const name = side === 'both' ? 'canvas-diff-viewer.table' : 'canvas-diff-viewer.split-table';
  return (
    <table data-ui={name}>
      <tbody>
        {row.rows.map((cells, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no ids, and their order never changes
          <tr key={index}>
            {cells.map((cell) => (
              <Cell key={cell.id} cell={cell} side={side} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Both pages use the same spans, which are those of the new version if it has the cell.
 */
function Cell({ cell, side }: { cell: CanvasDiffCell; side: Side }) {
  const lines = linesOf(cell, side);
  const name = side === 'both' ? 'canvas-diff-viewer.table-cell' : 'canvas-diff-viewer.split-table-cell';
  return (
    <td rowSpan={cell.rowSpan} colSpan={cell.colSpan} data-ui={name} data-cell-kind={lines[0]?.kind}>
      {lines.map(({ kind, content }) => (
        <div key={kind} className={styles.line} data-diff-kind={kind}>
          <Content content={content} />
        </div>
      ))}
    </td>
  );
}

function Content({ content }: { content: Line['content'] }) {
  // A non-breaking space gives an empty line its height, so that both sides stay aligned.
  if (typeof content === 'string') return content || '\u00a0';
  return content.map(({ kind, text }, index) => {
    const Tag = ({ equal: 'span', insert: 'ins', delete: 'del' } as const)[kind];
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: parts have no ids, and their order never changes
      <Tag key={index} data-diff-kind={kind}>
        {text}
      </Tag>
    );
  });
}
