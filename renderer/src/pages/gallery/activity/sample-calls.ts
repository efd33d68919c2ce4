import type { Activity } from '#shared/service-api/conversations.ts';
import type { ReadResponse, RowsResponse, SearchResponse } from '#shared/service-api/tool-responses.ts';

const found: SearchResponse = {
  queries: ['drip tray', '물받이'],
  target: 'content',
  condition: 'any',
  matched: 9,
  paths: [
    '2025-05-12 Supplier call.txt',
    'GW-200 UK user manual.pdf',
    'Returns and warranty.html',
    '소모품 재고.tsv',
    'UK price list 2025.xlsx',
  ],
};

const lines: ReadResponse = {
  path: '2025-05-12 Supplier call.txt',
  start: 5,
  end: 7,
  more: true,
  text: [
    'Wrenfold sold 612 purifiers in April, most of them in Scotland. They want to order 1,500 more for the autumn.',
    '',
    '마거릿은 지난번 물량 가운데 열한 대가 물받이가 깨진 채 도착했다고 했다. 이번 주에 새 물받이를 택배로 보낸다.',
  ].join('\n'),
};

const rows: RowsResponse = {
  path: 'UK price list 2025.xlsx',
  sheet: 'Accessories',
  start: 1,
  more: false,
  rows: [
    ['Part', 'Description', 'Retail price (GBP)'],
    ['F-200', 'Filter set, three filters', '49'],
    ['T-004', 'Spare drip tray', '7'],
  ],
};

/** What the service would answer, by the ids of the calls; of one only the beginning has come. */
export const responses: Record<string, { whole: string; shown: string }> = {
  search: {
    whole: JSON.stringify({ ...found, rest: '.'.repeat(4000) }),
    shown: JSON.stringify(found).slice(0, -1),
  },
  reading: { whole: JSON.stringify(lines), shown: JSON.stringify(lines) },
  sheet: { whole: JSON.stringify(rows), shown: JSON.stringify(rows) },
};

function answered(id: string, call: Omit<Activity, 'id' | 'status'>, truncated?: boolean): Activity {
  const length = responses[id]?.whole.length ?? 1;
  return { id, status: 'completed', ...call, response: { id, length, truncated } };
}

const complaint = { id: '1', title: 'Find the complaint' };
const part = { id: '2', title: '부품 재고와 가격 찾아보기' };

export const finished: Activity[] = [
  {
    id: 'a',
    tool: 'search_content',
    detail: 'Wrenfold, complaint',
    status: 'completed',
    duration_ms: 810,
    step: complaint,
  },
  {
    id: 'b',
    tool: 'search_content',
    detail: 'cracked, damaged',
    status: 'failed',
    duration_ms: 5000,
    step: complaint,
  },
  answered('search', { tool: 'search_content', detail: 'drip tray', duration_ms: 700, step: complaint }),
  answered('reading', { tool: 'read_document', detail: lines.path, duration_ms: 210, step: complaint }),
  { id: 'c', tool: 'exec_command', status: 'completed', duration_ms: 1300, step: { id: '3' } },
  { id: 'd', tool: 'exec_command', status: 'completed', duration_ms: 900, step: { id: '3' } },
  answered('sheet', { tool: 'query_spreadsheet', detail: rows.path, duration_ms: 40, step: part }, true),
  {
    id: 'e',
    tool: 'read_document',
    detail: 'Insurance summary.pdf',
    status: 'failed',
    duration_ms: 5000,
    step: part,
  },
  { id: 'f', tool: 'current_time', status: 'canceled', step: part },
];

export const running: Activity[] = [
  { id: 'a', tool: 'search_content', detail: 'Wrenfold', status: 'completed', duration_ms: 700 },
  { id: 'b', tool: 'find_paths', detail: 'courier', status: 'completed', duration_ms: 300 },
  { id: 'c', tool: 'read_document', detail: lines.path, status: 'completed', duration_ms: 200 },
  { id: 'd', tool: 'query_spreadsheet', detail: '소모품 재고.tsv', status: 'running' },
];
