/*
 * Shows sample documents in the viewers that suit their paths, each with a citation to be found in
 * it. A file named in the address replaces the samples and takes its quote and pages from there
 * too. For each file a citation and a URL are built, and the kind of viewer is then derived from
 * the path.
 */
import { useMemo, useState } from 'react';
import { ExcelViewer } from '#renderer/features/viewers/excel/excel-viewer.tsx';
import { HtmlDocumentViewer } from '#renderer/features/viewers/html/html-document-viewer.tsx';
import { ImageDocumentViewer } from '#renderer/features/viewers/image/image-document-viewer.tsx';
import type { CitationTarget } from '#renderer/features/viewers/passage/citation-target.ts';
import { PdfDocumentViewer } from '#renderer/features/viewers/pdf/pdf-document-viewer.tsx';
import { LocalTextFileViewer } from '#renderer/features/viewers/text/local-text-file-viewer.tsx';
import { viewerKindForPath } from '#renderer/features/viewers/viewer-kind.ts';
import styles from './viewers-page.module.css';

/**
 * Without a page the first one is cited.
 */
interface Sample {
  name: string;
  quote: string;
  page?: number;
}

const samples: Sample[] = [
  { name: '계약/정수기 렌탈 약관.pdf', quote: '해지하면 남은 기간 렌탈료의 10%와 철거비 30,000원을 낸다.' },
  { name: '회의록/2025-03-05 주간 회의.md', quote: '이사 비용 견적은 1,900만 원이다.' },
  { name: '인사/신입사원 안내.txt', quote: '다시 만드는 데 5천 원이 듭니다.' },
  {
    name: '제품/자주 묻는 질문.html',
    quote: '상자를 열어 물을 통과시킨 정수기는 위생 때문에 환불되지 않습니다.',
  },
  { name: '스캔/Delivery note 4471.png', quote: 'The driver waited 40 minutes' },
  { name: '제품/GW-200 사용 설명서.pdf', quote: '냉각 95W, 가열 1,600W', page: 2 },
];

/**
 * The document viewers side by side, each with a passage that an answer cites; or one file of the address's choice,
 * with references to further pages where it names them.
 */
export function ViewersPage() {
  const address = new URLSearchParams(location.search);
  const name = address.get('file');
  const references = address.getAll('page').map(Number);
  // The first `page` is where the viewer starts, the rest become buttons:
  // `?file=a.pdf&page=2&page=5` opens page 2 and offers a reference to page 5. With none given the
  // default 1 applies.
  const [page = 1, setPage] = useState(references[0]);
  // Since the state's page is part of this entry, a click on a reference hands the viewer a new
  // citation. An empty `file` counts as none and shows the samples.
  const shown = name ? [{ name, quote: address.get('quote') ?? '', page }] : samples;
  return (
    <main className={styles.page}>
      {shown.map((sample) => (
        <SampleViewer key={sample.name} {...sample} />
      ))}
      {references.slice(1).map((reference) => (
        <button key={reference} type="button" onClick={() => setPage(reference)}>
          {`Reference to page ${reference}`}
        </button>
      ))}
    </main>
  );
}

function SampleViewer({ name, quote, page = 1 }: Sample) {
  // Keeps the same citation object until one of its values changes, so an unrelated render does
  // not look like a new citation to the viewer.
  const citation = useMemo<CitationTarget>(
    () => ({ key: name, number: '1', pageNumber: page, quotes: [quote], regions: [] }),
    [name, quote, page],
  );
  // `URL` resolves the name against the page's address and encodes the spaces and Korean letters
  // in it.
  const file = { filePath: name, renderUrl: new URL(`./samples/${name}`, location.href).href, citation };
  return <section className={styles.pane}>{viewerOf(file)}</section>;
}

function viewerOf(file: { filePath: string; renderUrl: string; citation: CitationTarget }) {
  switch (viewerKindForPath(file.filePath)) {
    case 'markdown':
      return <LocalTextFileViewer {...file} format="markdown" onContentSettled={ignore} />;
    case 'text':
      return <LocalTextFileViewer {...file} format="plain" onContentSettled={ignore} />;
    case 'excel':
      return <ExcelViewer {...file} />;
    case 'html':
      return <HtmlDocumentViewer {...file} />;
    case 'image':
      return <ImageDocumentViewer {...file} />;
    // Takes PDF and every kind not listed above.
    default:
      return <PdfDocumentViewer {...file} />;
  }
}

/**
 * Declared once at module level, so the text viewers get the same callback on every render.
 */
function ignore(): void {}
