import { isHarmlessText } from '../access/harmless-actions.ts';
import { shorten } from '../pc-tools/pc-tool.ts';

const LABELS: Record<string, string> = { word: 'Word', excel: 'Excel', powerpoint: 'PowerPoint' };

export const officeAppLabel = (app: unknown): string => LABELS[String(app)] ?? 'Office';

/** Cuts a long text and appends an ellipsis. */
const cut = (value: unknown, length = 60): string => {
  const text = shorten(String(value ?? ''), Number.POSITIVE_INFINITY);
  return text.length > length ? `${text.slice(0, length)}…` : text;
};

type Input = Record<string, unknown>;

const cellsIn = (input: Input): [string, unknown][] =>
  input.cells instanceof Object ? Object.entries(input.cells) : [];

/** The code that an edit runs, or the formulas that may send or open something. Whoever agrees has to see all of it. */
export function actingPartOf(input: Input): string {
  if (typeof input.code === 'string') return input.code;
  const written = [...cellsIn(input), ['', input.replace] as const];
  const isActing = (value: unknown) =>
    !isHarmlessText({ text: String(value ?? ''), platform: 'windows', role: 'AXTextArea' });
  return written
    .filter(([, value]) => isActing(value))
    .map(([cell, value]) => `${cell} ← ${value}`)
    .join('\n');
}

/** Describes an edit in the question to the user. */
export function describeOfficeEdit(input: Input): string {
  if (typeof input.code === 'string') {
    const lines = input.code.split(/\r?\n/);
    const first = lines.find((line) => line.trim()) ?? '';
    return `PowerShell 코드 실행(${lines.length}줄): ${cut(first, 80)}`;
  }
  if (input.restore !== undefined) return `코드 실행 전으로 되돌리기(${cut(input.restore)})`;
  const edit = edits[String(input.action)]?.(input) ?? '문서 고치기';
  const tracksToo = input.track_changes === true && input.action !== 'track_changes';
  return tracksToo ? `${edit} (변경 추적 켬)` : edit;
}

const edits: Partial<Record<string, (input: Input) => string>> = {
  set_cells(input) {
    const cells = cellsIn(input);
    const shown = cells.slice(0, 3).map(([cell, value]) => `${cell} ← ${cut(value, 40)}`);
    const more = cells.length > 3 ? ` 외 ${cells.length - 3}칸` : '';
    const sheet = input.sheet ? `[${input.sheet}] ` : '';
    return `셀 쓰기 ${sheet}${shown.join(', ')}${more}`;
  },
  add_sheet(input) {
    const count = cellsIn(input).length;
    return `새 시트 '${input.sheet}' 만들기${count > 0 ? ` + 셀 ${count}칸 쓰기` : ''}`;
  },
  replace: ({ find, replace }) => `찾아 바꾸기 '${cut(find, 40)}' → '${cut(replace, 40)}'`,
  set_paragraph: ({ paragraph, text }) => `${paragraph}번 문단 고치기 → '${cut(text)}'`,
  insert_paragraph({ after, style, text }) {
    return `문단 넣기(${placeOf(after)}${style ? `, ${cut(style, 20)}` : ''}) '${cut(text)}'`;
  },
  insert_table({ after, rows }) {
    const lines = Array.isArray(rows) ? rows : [];
    const columns = Math.max(0, ...lines.map((row) => (Array.isArray(row) ? row.length : 0)));
    return `표 넣기(${placeOf(after)}) ${lines.length}행×${columns}열`;
  },
  track_changes: (input) => (input.track_changes ? '변경 추적 켜기' : '변경 추적 끄기'),
};

function placeOf(after: unknown): string {
  return after === undefined || after === null ? '문서 끝' : `${after}번 문단 뒤`;
}

/**
 * Says who has made the unsaved changes of a document. `wasUnsaved`: whether there were some before the agent first
 * touched it; undefined if unknown.
 */
export function unsavedChangesNote(wasUnsaved: boolean | undefined): { user: string; agent: string } {
  if (wasUnsaved === false) {
    return {
      user: 'Torvan이 고친 내용(그 뒤 직접 고친 내용이 있으면 그것도)이 사라져요.',
      agent: '저장하지 않은 변경은 네가 고친 것이고, 그 뒤 사용자가 고친 것이 더 있을 수 있다.',
    };
  }
  return {
    user: '직접 고치고 저장하지 않은 내용이 사라질 수 있어요.',
    agent: wasUnsaved
      ? '저장하지 않은 변경에 사용자가 직접 고친 것이 들어 있다.'
      : '저장하지 않은 변경은 사용자가 직접 고친 것으로 본다.',
  };
}
