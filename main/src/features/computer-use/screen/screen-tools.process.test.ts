import { afterAll, beforeAll, expect, test } from 'vitest';
import { hasDesktopPrograms } from '#scripts/lib/test-programs.ts';
import { LinuxDesktop } from '../platform/linux/testing/linux-desktop.ts';
import { SimulatedRun } from '../testing/simulated-run.ts';
import { createScreenExecutor } from './create-screen-executor.ts';
import type { ComputerObservation } from './screen-executor.ts';
import { createScreenToolRunner } from './tool-runner.ts';

const isAvailable = hasDesktopPrograms();
let desktop: LinuxDesktop;

beforeAll(async () => {
  if (isAvailable) desktop = await LinuxDesktop.start();
});
afterAll(() => desktop?.stop());

test.skipIf(!isAvailable)('the agent uses a real window, except its password field', async () => {
  const { driver } = desktop.connectHelper();
  const { id } = desktop.installNotes();
  const run = new SimulatedRun({ platform: 'windows', driver });
  run.access.grant('turn', [{ id, name: 'Notes' }], 'once');
  const runner = createScreenToolRunner({
    exe: createScreenExecutor(run.context),
    session: run.session,
  });

  let seen: ComputerObservation['elements'] = [];
  const use = async (tool: string, input: Record<string, unknown>) => {
    const answer = await runner.run(run.call(), `computer_${tool}`, input);
    if (!answer.ok) return answer.error.rule;
    seen = (answer.result.observation as ComputerObservation).elements;
    return answer.result.done;
  };
  const element = (name: string) => seen.find((each) => each.name.includes(name));

  await use('ax_tree', { app: 'Notes' });
  await use('type', { ref: element('내용')?.ref, text: '안녕하세요, 미나 씨.\n회의는 3시로 옮겼어요.' });
  expect(element('내용')?.value).toBe('안녕하세요, 미나 씨.\n회의는 3시로 옮겼어요.');

  // Nobody knew whether Return sends a text here, until it has started a new line.
  await use('type', { text: '\n감사합니다.\n' });
  const label = expect.stringContaining('안녕하세요, 미나 씨.⏎');
  expect(run.questions.splice(0)).toEqual([{ kind: 'confirm', label, key: false }]);

  await use('click', { ref: element('보내기')?.ref });
  expect(run.questions).toEqual([{ kind: 'confirm', label: '보내기', key: false }]);
  expect(element('보냄')).toBeDefined();

  await use('click', { ref: element('파일')?.ref });
  run.answer = async () => {
    // To answer, the user clicks elsewhere, which closes the menu.
    await desktop.display.click(1200, 20);
    return 'allow' as const;
  };
  expect(await use('click', { ref: element('저장하기')?.ref })).toBe('"저장하기"을(를) 눌렀다.');
  await expect.poll(() => use('ax_tree', {}).then(() => element('다른 이름으로 저장'))).toBeDefined();
  await use('key', { keys: 'Escape' });

  await use('click', { ref: element('계정')?.ref });
  const name = element('아이디')?.ref;
  expect(await use('type', { ref: name, text: 'mina\tsecret' })).toBe('password_field');
  await use('ax_tree', {});
  expect(seen.flatMap(({ value }) => value ?? [])).toEqual(['mina']);
  run.endTurn();
});
