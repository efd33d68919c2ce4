/*
 * Holds the scripts that the sample agent plays, keyed by the name given in the page's address. A
 * scene is plain data: `history` is what the session already has, `events` follow once that is
 * read, and `answer` follows a prompt. What a scene leaves out falls back to the defaults in
 * `scripted-agent.ts`. Scenes share the patches, a usage event and an opening question, so a
 * change to one of those shows in several. The whole table is built as the module loads, which
 * fixes the `runningSince` times and reads `entries` at that moment.
 */
import type { TranscriptItem } from '#shared/code/events.ts';
import type { Scene } from './scripted-agent.ts';

/**
 * Also the selected folder of the page and the project path of its code view, so paths inside the
 * scenes that are built from it lie within the open project.
 */
export const folder = '/Volumes/Work/stock-report';

/**
 * The counts in the hunk header must fit the lines below it: 1 kept and 2 removed make the old 3,
 * 1 kept and 6 added make the new 7. Whoever adds a line to the patch has to raise the count too.
 * The doubled backslash leaves `\t` in the text of the patch instead of a real tab.
 */
const stockPatch = `--- a/report/stock.py
+++ b/report/stock.py
@@ -18,3 +18,7 @@
 def read_deliveries(path):
-    rows = csv.DictReader(open(path), delimiter="\\t")
-    return [Delivery(row["part"], int(row["pieces"])) for row in rows]
+    """A corrected note has the number of the one it replaces."""
+    notes = {}
+    with open(path, encoding="utf-8") as file:
+        for row in csv.DictReader(file, delimiter="\\t"):
+            notes[row["note"]] = Delivery(row["part"], int(row["pieces"]))
+    return list(notes.values())
`;

/**
 * Unlike the patch above, this one starts with a `diff --git` line. The first kept line is a
 * single space, which stands for an empty line of the file; an editor that trims trailing spaces
 * would spoil it. The counts are 3 kept lines, and 3 + 6 added = 9.
 */
const testPatch = `diff --git a/tests/test_stock.py b/tests/test_stock.py
--- a/tests/test_stock.py
+++ b/tests/test_stock.py
@@ -39,3 +39,9 @@
 
 def test_missing_file_is_empty(tmp_path):
     assert read_deliveries(tmp_path / "x") == []
+
+
+def test_corrected_note_counts_once():
+    path = "tests/samples/corrected-note.tsv"
+    rows = read_deliveries(path)
+    assert sum(row.pieces for row in rows) == 42
`;

/**
 * `as const` keeps `type` the literal 'usage' and not just a string, without which the object
 * would not fit the union of events.
 */
const usage = {
  type: 'usage',
  tokens: { input: 48210, output: 3904, cacheRead: 212480, cacheWrite: 0 },
  costUsd: 0,
} as const;

/**
 * Spread into the `git` of a scene, which then adds how far the branch is ahead and behind and
 * which files have changed.
 */
const repository = { branch: 'corrected-notes', hasRemote: true, hasUpstream: true };

/**
 * The question that `asking`, `requests` and `retrying` start from. They differ in the events that
 * come after it.
 */
const counted: Scene['history'] = [
  { type: 'user', text: 'Parts from corrected delivery notes are counted twice. Find out why and fix it.' },
];

/** The agent at work, and all that may keep it from that. */
export const scenes: Record<string, Scene> = {
  asking: {
    session: { runningSince: Date.now() - 72_000 },
    history: counted,
    events: [
      { type: 'thinking_delta', text: 'The notes have numbers.' },
      { type: 'tool_started', toolCallId: '1', name: 'read', input: { path: `${folder}/report/stock.py` } },
      { type: 'tool_finished', toolCallId: '1', ok: true, summary: '' },
      {
        type: 'tool_started',
        toolCallId: '2',
        name: 'grep',
        input: { pattern: 'note', path: 'tests/samples/*.tsv' },
      },
      { type: 'tool_finished', toolCallId: '2', ok: true, summary: '3 matches' },
      {
        type: 'approval_requested',
        requestId: 'a1',
        kind: 'command',
        targets: ['python -m pytest'],
        sessionPatterns: [],
      },
      { type: 'approval_resolved', requestId: 'a1', decision: 'session' },
      {
        type: 'tool_started',
        toolCallId: '3',
        name: 'bash',
        input: { command: 'python -m pytest -q tests/test_stock.py' },
      },
      {
        type: 'tool_finished',
        toolCallId: '3',
        ok: false,
        summary:
          'FAILED tests/test_stock.py::test_corrected_note_counts_once - assert 84 == 42\n1 failed, 11 passed in 0.31s',
      },
      {
        type: 'message_delta',
        text: 'A corrected note comes under the number of the one it replaces, but `read_deliveries` keeps both. It should keep the last one.',
      },
      usage,
      {
        type: 'approval_requested',
        requestId: 'a2',
        kind: 'file_write',
        targets: ['report/stock.py'],
        sessionPatterns: ['report/**'],
        patch: stockPatch,
      },
    ],
    git: {
      ...repository,
      ahead: 1,
      behind: 2,
      files: [
        { path: 'tests/test_stock.py', status: 'modified' },
        { path: 'tests/samples/corrected-note.tsv', status: 'untracked' },
        { path: 'old-format-without-numbers.tsv', status: 'deleted' },
      ],
    },
    patch: testPatch,
  },

  done: {
    session: { autoApprove: true, access: { envFiles: true, aws: false } },
    history: [
      { type: 'user', text: 'Show only the parts that have to be ordered, and what is on its way.' },
      {
        type: 'tool',
        toolCallId: '1',
        name: 'edit',
        input: { path: 'report/page.py' },
        ok: true,
        summary: '',
      },
      {
        type: 'tool',
        toolCallId: '2',
        name: 'bash',
        input: { command: 'torvan-preview 5173' },
        ok: true,
        summary: 'Opened',
      },
      {
        type: 'assistant',
        text: 'The page now lists the three parts below their minimum. Deliveries on their way come from `deliveries.tsv`.',
      },
    ],
    events: [usage],
    git: { branch: 'main' },
    output:
      'stock-report % python -m http.server 5173\r\nServing HTTP on 127.0.0.1 port 5173 (http://127.0.0.1:5173/) ...\r\n',
  },

  requests: {
    session: { runningSince: Date.now() - 48_000, sandboxed: false },
    history: counted,
    events: [
      {
        type: 'approval_requested',
        requestId: 'a1',
        kind: 'command',
        targets: ['python -m pip install --requirement requirements-for-the-label-printer.txt'],
        folder,
        sessionPatterns: ['python -m pip *'],
        hosts: ['packages.example.com'],
      },
      {
        type: 'approval_requested',
        requestId: 'a2',
        kind: 'outside_workspace',
        targets: ['/Volumes/Work/price-list-import/columns.json'],
        sessionPatterns: [],
      },
      {
        type: 'approval_requested',
        requestId: 'a3',
        kind: 'other',
        concern: 'secrets',
        targets: ['report/database.yml'],
        sessionPatterns: [],
      },
    ],
    changedFiles: [
      { path: 'report/stock.py', patch: stockPatch },
      { path: 'tests/test_stock.py', patch: testPatch },
    ],
  },

  steps: {
    history: [
      { type: 'summarized' },
      { type: 'user', text: 'Read the supplier’s new columns, too.' },
      step('shell', { command: 'npm run serve' }, { pending: true, isInBackground: true }),
      step('edit', { path: 'report/columns.py' }, { ok: false, refusal: 'outdated' }),
      step(
        'shell',
        { command: 'python tools/format.py' },
        { overwritten: { files: ['report/stock.py', 'notes.md'], isRestored: false } },
      ),
      step('shell', { command: 'python -m pytest -q' }, { ok: false, summary: '1 failed' }),
      step('todowrite', {
        todos: [
          { content: 'Read the columns', status: 'completed' },
          { content: 'Show them in the report', status: 'in_progress' },
          { content: 'Test it', status: 'pending' },
        ],
      }),
      { type: 'turn_ended', reason: 'interrupted' },
    ],
  },

  retrying: {
    session: { runningSince: Date.now() - 48_000 },
    history: counted,
    events: [
      {
        type: 'thinking_delta',
        text: 'The tests pass with the new reader. What is left is the page: it takes the pieces from the old list.',
      },
      { type: 'retrying', attempt: 2, error: 'The server is overloaded' },
    ],
  },

  failed: { failure: 'Your sign-in has expired. Please sign in again.' },
  long: {
    history: longHistory(Number(new URLSearchParams(location.search).get('entries'))),
    answer: [
      { type: 'step_started' },
      ...Array.from({ length: 200 }, (_, index) => ({
        type: 'message_delta' as const,
        text: `Word ${index} of **many** `,
      })),
      { type: 'turn_ended', reason: 'completed' },
    ],
  },
  new: { isNew: true, git: { branch: 'main' } },
};

/**
 * Makes a finished, successful tool call, which `more` can alter. It has to stay a function
 * declaration, like `longHistory`: `scenes` above calls both while the module loads, when a
 * `const` down here would not be set yet.
 */
function step(name: string, input: object, more: Partial<TranscriptItem> = {}): TranscriptItem {
  // The id is the input as text, such as `{"command":"npm run serve"}`. Two steps with the same
  // input in one history would therefore share an id.
  const toolCallId = JSON.stringify(input);
  // `more` is spread last so that it wins: `{ ok: false, summary: '1 failed' }` turns the default
  // success into a failure. The cast is needed because a partial of the union of items no longer
  // proves which member this is.
  return { type: 'tool', toolCallId, name, input, ok: true, summary: '', ...more } as TranscriptItem;
}

/**
 * Mixes questions, answers and tool calls in a fixed pattern, so that the same `entries` gives the
 * same history. 100 entries make 4 questions, 16 answers and 80 file reads.
 */
function longHistory(entries: number): NonNullable<Scene['history']> {
  // Without `entries` in the address the count is `Number(null)`, which is 0, and text that is no
  // number gives NaN. Both make an empty list here.
  return Array.from({ length: entries }, (_, index) => {
    // Must be tested before the multiples of 5, since each multiple of 25 is one of those as well.
    // Index 0 is a question, so a history that is not empty opens with the user.
    if (index % 25 === 0) return { type: 'user', text: `Question ${index}` };
    // Reached by 5, 10, 15 and 20 in each run of 25.
    if (index % 5 === 0)
      return {
        type: 'assistant',
        text: `The file \`part-${index}.py\` has:\n\n- one thing\n- **another**\n`,
      };
    // The other 20 of each 25 are reads, each with its own path and, through the index, its own
    // id.
    const input = { path: `report/part-${index}.py` };
    return { type: 'tool', toolCallId: `t${index}`, name: 'read', input, ok: true, summary: 'read' };
  });
}
