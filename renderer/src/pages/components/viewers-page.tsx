import { type ReactNode, useMemo } from 'react';
import type { CitationTarget } from '#renderer/features/page-values/citation-target.ts';
import { HtmlDocumentViewer } from '#renderer/features/viewers/html/html-document-viewer.tsx';
import { ImageDocumentViewer } from '#renderer/features/viewers/image/image-document-viewer.tsx';
import { PdfDocumentViewer } from '#renderer/features/viewers/pdf/pdf-document-viewer.tsx';
import { LocalTextFileViewer } from '#renderer/features/viewers/text/local-text-file-viewer.tsx';
import styles from './viewers-page.module.css';

const settled = () => {};

/** The document viewers side by side, each with a passage that an answer cites. */
export function ViewersPage() {
  return (
    <main className={styles.page}>
      <Cited
        name="계약/정수기 렌탈 약관.pdf"
        quote="의무 사용 기간이 끝나기 전에 해지하면 남은 기간 렌탈료의 10%와 철거비 30,000원을 낸다."
      >
        {(file) => <PdfDocumentViewer {...file} />}
      </Cited>
      <Cited name="회의록/2025-03-05 주간 회의.md" quote="이사 비용 견적은 1,900만 원이다.">
        {(file) => <LocalTextFileViewer {...file} format="markdown" onContentSettled={settled} />}
      </Cited>
      <Cited name="인사/신입사원 안내.txt" quote="다시 만드는 데 5천 원이 듭니다.">
        {(file) => <LocalTextFileViewer {...file} format="plain" onContentSettled={settled} />}
      </Cited>
      <Cited
        name="제품/자주 묻는 질문.html"
        quote="상자를 열어 물을 통과시킨 정수기는 위생 때문에 환불되지 않습니다."
      >
        {(file) => <HtmlDocumentViewer {...file} />}
      </Cited>
      <Cited name="스캔/Delivery note 4471.png" quote="Delivery note">
        {(file) => <ImageDocumentViewer {...file} />}
      </Cited>
      <Cited name="제품/GW-200 사용 설명서.pdf" page={3} quote="필터">
        {(file) => <PdfDocumentViewer {...file} />}
      </Cited>
    </main>
  );
}

interface CitedProps {
  name: string;
  quote: string;
  page?: number;
  children(file: { filePath: string; renderUrl: string; citation: CitationTarget }): ReactNode;
}

function Cited({ name, quote, page = 1, children }: CitedProps) {
  const citation = useMemo(
    () => ({ key: name, number: '1', pageNumber: page, quotes: [quote], regions: [] }),
    [name, quote, page],
  );
  return (
    <section className={styles.pane} data-file={name}>
      {children({ filePath: name, renderUrl: new URL(`./samples/${name}`, location.href).href, citation })}
    </section>
  );
}
