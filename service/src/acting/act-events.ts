import type { LanguageCode } from '#shared/i18n/language.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { DocumentList } from '../answers/types.ts';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { ResponseStore } from '../tool-responses/response-store.ts';
import type { ActStore } from './act-store.ts';
import { Browser } from './browser/browser.ts';
import { carryOut as carryOutInBrowser } from './browser/carry-out.ts';
import type { Act } from './command/acts.ts';
import type { LatestWork } from './command/latest-work.ts';
import type { Command } from './command/read-command.ts';
import { carryOut as carryOutOnDesktop } from './desktop/carry-out.ts';
import { Desktop, type DesktopOptions } from './desktop/desktop.ts';
import { ProjectFiles, type ProjectFilesNeeds } from './project-files.ts';
import { NotFound, StepFailed } from './step-failed.ts';
import { actTexts, shortened } from './texts.ts';
import type { ToolCalls } from './tool-calls.ts';
import { type Events, Tools } from './tools.ts';

export interface ActNeeds extends ProjectFilesNeeds {
  toolCalls: ToolCalls;
  responses: ResponseStore;
  actStore: ActStore;
  settings: ServiceSettings;
}

export interface ActingTurn {
  taskId: string;
  conversationId: number;
  /** The documents that it may attach to web pages. */
  readable: DocumentList;
  tagged: readonly number[];
  question: string;
  latest?: LatestWork;
  tools: Record<string, unknown>;
}

/**
 * Carries out a command step by step on the user's machine, and reports what was done. The steps are taken from the
 * question only: text of pages and windows is matched against it or quoted, but never followed as an instruction.
 * Returns false if the question turns out to be no command, so that it can be answered from the documents.
 */
export async function* actEvents(
  needs: ActNeeds,
  turn: ActingTurn,
  { family, acts, wording, isSure, guessedApp, isSecondChoice }: Command,
  language: LanguageCode,
  signal: AbortSignal,
): AsyncGenerator<RunEvent | string, boolean> {
  const { toolCalls, responses, actStore, index, settings } = needs;
  const { taskId, conversationId } = turn;
  const texts = actTexts[language];
  const { lookAgainMs } = settings;
  const tools = new Tools({
    toolCalls,
    responses,
    index,
    taskId,
    conversationId,
    texts,
    lookAgainMs,
    signal,
  });
  const files = new ProjectFiles(needs, turn.readable, turn.tagged);
  const browser = new Browser(tools);
  const offer = turn.tools.computer as DesktopOptions['offer'];
  const desktop = new Desktop({ tools, reason: shortened(turn.question), offer, latest: turn.latest });
  const carryOut = (said: Act): Events<void> => {
    const act = withElement(said, turn.latest?.element);
    return family === 'browser'
      ? carryOutInBrowser({ browser, wording, files, staysOnPage: isSecondChoice }, act)
      : carryOutOnDesktop({ desktop, wording, guessedApp }, act);
  };

  const { done, answers } = tools;
  const steps = acts.map(({ said }) => wording.asSaid(said));
  for (const [i, act] of acts.entries()) {
    const step = steps[i] ?? '';
    yield* tellPlan(steps, i, 'in_progress');
    if (acts.length > 1) tools.part = { id: `${i}`, title: shortened(step) };
    actStore.keep(taskId, { done, step });
    try {
      yield* carryOut(act);
    } catch (error) {
      if (!(error instanceof StepFailed)) throw error;
      const isMisread = error instanceof NotFound && done.length + answers.length === 0;
      // Documents can't be meant once the application was found and is to do something.
      const isAppFound = desktop.window !== undefined && !/^(?:tell|show|find|search)$/.test(act.kind);
      if (isMisread && !isSure && !isAppFound) {
        yield* tellPlan([]);
        return false;
      }
      yield* tellPlan(steps, i, 'blocked');
      yield* tools.showFailure(step);
      yield [...answers, texts.stopped(done, step, error.message)].join('\n\n');
      return true;
    }
  }
  if (tools.isAnswerMissing && !isSure && done.length === 0) {
    yield* tellPlan([]);
    return false;
  }
  yield* tellPlan(steps);
  // An answer that was read from a page need not mention that the page was opened.
  const isOnlyOpened = acts.every(({ kind }) => kind === 'open' || kind === 'tell' || kind === 'find');
  const told = done.length === 0 || (answers.length > 0 && isOnlyOpened) ? [] : [texts.finished(done)];
  const { openQuestion } = tools;
  const asked = openQuestion ? [texts.isAsked(openQuestion.text, openQuestion.replies)] : [];
  yield [...told, ...answers, ...asked].join('\n\n');
  return true;
}

/** A command of a single step needs no plan. All steps up to the current one are done; without one, all are. */
function* tellPlan(
  steps: readonly string[],
  current = steps.length,
  state: 'in_progress' | 'blocked' = 'in_progress',
): Generator<RunEvent> {
  if (steps.length === 1) return;
  const items = steps.map((step, i) => {
    // Not the beginning of an address.
    const title = shortened(step.replace(/^\p{Ll}(?!\S*:)/u, (letter) => letter.toUpperCase()));
    return { title, status: i < current ? 'completed' : i === current ? state : 'pending' } as const;
  });
  yield { type: 'plan', plan: { kind: 'steps', items } };
}

const pronoun = /^(?:(?:it|that|this)(?: again)?|again|다시|그거|그것|이거|이것)?$/i;

/** "Untick it again" means the element that the previous answer clicked. */
function withElement(act: Act, element: string | undefined): Act {
  const isMeant = (act.kind === 'tick' || act.kind === 'press') && pronoun.test(act.what);
  return isMeant && element ? { ...act, what: element } : act;
}

/** The answer to a command that was interrupted by a restart of the service: there is no client to carry it out. */
export function describeInterrupted(
  { actStore }: Pick<ActNeeds, 'actStore'>,
  taskId: string,
  language: LanguageCode,
) {
  const { done, step } = actStore.of(taskId);
  return actTexts[language].interrupted(done, step);
}
