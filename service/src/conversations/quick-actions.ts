import type { QuickAction } from '#shared/service-api/conversations.ts';

/** The ids are known to clients, which open the composer with a form for each. */
export const quickActions: QuickAction[] = [
  {
    id: 1,
    title: { ko: '문서 작성', en: 'Draft a document' },
    description: {
      ko: '참고 문서를 바탕으로 초안을 씁니다.',
      en: 'Writes a first draft from a reference document.',
    },
    prompt: {
      ko: '참고 문서의 내용과 형식에 맞추어 새 문서의 초안을 작성해줘',
      en: 'Draft a new document that follows the content and form of the reference document',
    },
    category: 'write',
    icon: icon('M6 3h8l4 4v14H6zM14 3v4h4M9 12h6M9 16h6'),
    canvas: false,
  },
  {
    id: 2,
    title: { ko: '문서 검토', en: 'Review a document' },
    description: {
      ko: '빠진 내용과 위험한 조항을 찾습니다.',
      en: 'Finds what is missing and what is risky.',
    },
    prompt: {
      ko: '검토 대상 문서에서 빠진 내용, 모순, 위험한 조항을 찾아줘',
      en: 'Find gaps, contradictions and risky clauses in the document to review',
    },
    category: 'review',
    icon: icon('M11 4a7 7 0 1 0 0 14 7 7 0 0 0 0-14zM16 16l4 4M8.5 11l2 2 3.5-4'),
    canvas: false,
  },
  {
    id: 3,
    title: { ko: '문서 비교', en: 'Compare documents' },
    description: { ko: '두 문서의 차이를 정리합니다.', en: 'Sums up how two documents differ.' },
    prompt: {
      ko: '기준 문서와 대상 문서의 차이를 항목별로 정리해줘',
      en: 'Sum up, point by point, how the target document differs from the reference document',
    },
    category: 'review',
    icon: icon('M4 5h6v14H4zM14 5h6v14h-6zM6 9h2M6 13h2M16 9h2M16 13h2'),
    canvas: false,
  },
  {
    id: 4,
    title: { ko: '데이터 추출', en: 'Extract data' },
    description: {
      ko: '문서의 수치와 항목을 표로 뽑습니다.',
      en: 'Puts the figures of a document into a table.',
    },
    prompt: {
      ko: '문서에서 수치와 항목을 찾아 표로 정리해줘',
      en: 'Find the figures and items in the document and put them into a table',
    },
    category: 'data',
    icon: icon('M4 5h16v14H4zM4 10h16M4 14.5h16M10 5v14'),
    canvas: false,
  },
];

function icon(path: string): string {
  const look =
    'fill="none" stroke="currentColor" stroke-width="1.5" stroke-linejoin="round" stroke-linecap="round"';
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${look}><path d="${path}"/></svg>`;
}
