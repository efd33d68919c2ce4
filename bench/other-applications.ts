import {
  LinuxDesktop,
  linuxHelper,
} from '#main/features/computer-use/platform/linux/testing/linux-desktop.ts';
import { Notes } from '#main/features/computer-use/platform/linux/testing/notes.ts';
import { ensureTestPrograms } from '#scripts/lib/test-programs.ts';
import { median } from './measures/median.ts';
import { openWorkspace } from './measures/open-workspace.ts';
import { timeOf } from './measures/time-of.ts';

/**
 * How long the agent takes for a step in another application, and from a question to the text that it asks for,
 * beside the bare helper program that does the same and looks at the window before and after. The time that the
 * application is given to settle is not counted.
 */

const ROUNDS = 5;
const TEXT = 'The meeting about the stock count was moved to three.';

interface Step {
  name: string;
  settleMs: number;
  agent(): Promise<void>;
  bare(): Promise<void>;
  limit: number;
}

ensureTestPrograms();
await using opened = new AsyncDisposableStack();
const desktop = opened.adopt(await LinuxDesktop.start(), (started) => started.stop());
const { id } = desktop.installNotes({ name: 'Notepad' });
const env = { ...desktop.env, TORVAN_HEADLESS: '' };
const { page, end } = await openWorkspace(undefined, { env, settings: { computerUseHelper: linuxHelper } });
opened.defer(end);

await page.evaluate(() => window.torvan.config.set('computerUse.mode', 'allow_all'));
const notes = await Notes.open(desktop.connectHelper().driver, id);

const runTool = async (toolName: string, input: Record<string, unknown>) => {
  const call = { turnId: 'bench', conversationId: '0', callId: '0', toolName, input };
  const answer = await page.evaluate((given) => window.torvan.computerUse.runTool(given), call);
  if (!answer.ok || !answer.data.ok) throw new Error(JSON.stringify(answer));
};
let asked = 0;
const ask = async () => {
  const text = `Item ${++asked};`;
  const question = page.getByRole('textbox').last();
  await question.fill(`Write '${text}' in Notepad`);
  await question.press('Enter');
  const signal = AbortSignal.timeout(60_000);
  while (!(await notes.text())?.includes(text)) signal.throwIfAborted();
};

const untilIdle = () =>
  page.waitForFunction(async () => {
    const state = await window.torvan.computerUse.state();
    return state.ok && state.data.status === 'idle';
  });

const steps: Step[] = [
  {
    name: 'a sentence',
    settleMs: 150,
    agent: () => runTool('computer_type', { text: TEXT }),
    bare: () => notes.type(TEXT),
    limit: 5,
  },
  {
    name: 'a key',
    settleMs: 200,
    agent: () => runTool('computer_key', { keys: 'End' }),
    bare: () => notes.key('end'),
    limit: 5,
  },
  {
    name: 'question to text',
    settleMs: 200,
    agent: ask,
    bare: () => notes.type(`Item ${asked};`),
    limit: 30,
  },
];
const table: Record<string, object> = {};
for (const { name, settleMs, agent, bare, limit } of steps) {
  const times: { agent: number; bare: number }[] = [];
  // In turns, so that what else the machine does meets both.
  for (let round = 0; round < ROUNDS; round += 1) {
    // What the bare helper types is the user's own for a run that goes on.
    if (agent !== ask) await runTool('computer_ax_tree', { app: 'Notepad' });
    const agentMs = (await timeOf(agent)) - settleMs;
    await page.evaluate(() => window.torvan.computerUse.releaseConversation('0'));
    await untilIdle();
    await page.getByRole('button', { name: 'Cancel', exact: true }).waitFor({ state: 'hidden' });
    const bareMs = await timeOf(async () => {
      await notes.elements();
      await bare();
      await notes.elements();
    });
    times.push({ agent: agentMs, bare: bareMs });
  }
  const measured = Math.round(median(times.map((time) => time.agent)));
  const helper = Math.round(median(times.map((time) => time.bare)));
  const ratio = Math.round((measured / helper) * 10) / 10;
  table[`ms for ${name}`] = { measured, 'bare helper': helper, times: ratio, 'limit times': limit };
  if (ratio > limit) process.exitCode = 1;
}
console.table(table);
