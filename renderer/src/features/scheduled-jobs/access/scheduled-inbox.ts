import i18next from 'i18next';
import { atom } from 'jotai';
import { toast } from 'sonner';
import {
  CONVERSATION_QUERY_KEY,
  CONVERSATIONS_QUERY_KEY,
  getConversation,
} from '#renderer/features/chat/conversations/conversation-api.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ConversationTarget } from '#shared/ipc/namespaces/app.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { announceScheduledRun } from './announce-scheduled-run.ts';
import { openConversationTarget } from './open-conversation-target.ts';
import { parseServerTime } from './parse-server-time.ts';
import { isFinishedRunStatus } from './run-status.ts';
import { scheduledJobsApi } from './scheduled-jobs-api.ts';
import {
  invalidateScheduledJobs,
  invalidateScheduledRuns,
  projectIdOfJob,
  SCHEDULED_JOBS_QUERY_KEY,
} from './scheduled-jobs-cache.ts';

const log = areaLog('SCHEDULED_JOBS');

const POLL_INTERVAL_MS = 60_000;
/** The inbox is not loaded again when the window gets the focus within this time. */
const FRESH_MS = 10_000;
/** How far back the inbox is read, since runs may appear in it late. None is announced twice. */
const OVERLAP_MS = 15 * 60_000;
const MOST_KNOWN_RUNS = 500;

/** Finished runs that nobody has seen yet; null until they are loaded. */
export const scheduledJobsUnseenCountAtom = atom<number | null>(null);

/** Watches for finished runs and announces each once, also across restarts. */
export class ScheduledInboxPoller {
  readonly #knownRunIds = new Set<number>();
  #stop: (() => void) | undefined;
  #pendingPoll: Promise<void> | undefined;
  /** A time of the service's clock, since this machine's clock may differ. */
  #serverNow: string | null = null;
  #lastUnseenCount: number | null = null;
  #lastPollAt = 0;

  start(): () => void {
    if (this.#stop) return this.#stop;
    const timer = setInterval(() => void this.poll(), POLL_INTERVAL_MS);
    const pollWhenOld = () => {
      if (Date.now() - this.#lastPollAt >= FRESH_MS) void this.poll();
    };
    window.addEventListener('focus', pollWhenOld);
    const stopListening = window.torvan.app.setListener('conversationNotificationClick', openOrExplain);
    const stop = () => {
      if (this.#stop !== stop) return;
      this.#stop = undefined;
      clearInterval(timer);
      window.removeEventListener('focus', pollWhenOld);
      stopListening();
    };
    this.#stop = stop;
    void this.poll();
    return stop;
  }

  /** Callers during a request share its answer. */
  poll(): Promise<void> {
    this.#pendingPoll ??= this.#readInbox()
      .catch((error) => log.warn('받은함 조회 실패', error))
      .finally(() => {
        this.#pendingPoll = undefined;
      });
    return this.#pendingPoll;
  }

  /** To be called after a change of the inbox, since a request that is already running may return the older state. */
  async pollAgain(): Promise<void> {
    await this.#pendingPoll;
    await this.poll();
  }

  async #readInbox(): Promise<void> {
    const isFirst = this.#serverNow === null;
    const { runs, unseen_count, now } = await scheduledJobsApi.getInbox(inboxLowerBound(this.#serverNow));
    this.#lastPollAt = Date.now();
    this.#serverNow = now;
    pageStore.set(scheduledJobsUnseenCountAtom, unseen_count);

    let newRuns = this.#takeNewRuns(runs);
    if (isFirst) {
      // Runs that finished before the first start are not announced.
      this.#takeNewRuns((await scheduledJobsApi.listRecentRuns()).runs);
      newRuns = [];
    } else if (newRuns.length === 0 && unseen_count > (this.#lastUnseenCount ?? unseen_count)) {
      newRuns = this.#takeNewRuns((await scheduledJobsApi.listRecentRuns()).runs);
    }
    this.#lastUnseenCount = unseen_count;
    if (newRuns.length === 0) return;

    await learnProjectsOf(newRuns);
    for (const run of newRuns.toReversed()) announceScheduledRun(run);
    refreshAfterScheduledRuns(newRuns);
  }

  /** The finished runs that have not been announced yet. */
  #takeNewRuns(runs: readonly ScheduledRun[]): readonly ScheduledRun[] {
    const newRuns = runs.filter(
      ({ id, status }) => isFinishedRunStatus(status) && !this.#knownRunIds.has(id),
    );
    for (const { id } of newRuns) this.#remember(id);
    return newRuns;
  }

  #remember(id: number): void {
    this.#knownRunIds.add(id);
    if (this.#knownRunIds.size <= MOST_KNOWN_RUNS) return;
    const [oldest] = this.#knownRunIds;
    if (oldest !== undefined) this.#knownRunIds.delete(oldest);
  }
}

const poller = new ScheduledInboxPoller();

export const startScheduledInbox = () => poller.start();
export const pollScheduledInboxNow = () => poller.pollAgain();

function inboxLowerBound(serverNow: string | null): string | null {
  const now = parseServerTime(serverNow);
  return now ? new Date(now.getTime() - OVERLAP_MS).toISOString() : serverNow;
}

function openOrExplain(target: ConversationTarget): void {
  if (!openConversationTarget(target)) toast.error(i18next.t('scheduledJobs:errors.otherProject'));
}

/** A notification can open a conversation only in a window of its project. */
async function learnProjectsOf(runs: readonly ScheduledRun[]): Promise<void> {
  if (runs.every(({ job_id }) => projectIdOfJob(job_id) !== null)) return;
  await queryClient
    .fetchQuery({
      queryKey: SCHEDULED_JOBS_QUERY_KEY,
      queryFn: ({ signal }) => scheduledJobsApi.listJobs(signal),
      retry: false,
    })
    .catch((error) => log.warn('작업 목록 조회 실패', error));
}

function refreshAfterScheduledRuns(runs: readonly ScheduledRun[]): void {
  invalidateScheduledJobs();
  for (const jobId of new Set(runs.map(({ job_id }) => job_id))) invalidateScheduledRuns(jobId);
  void queryClient.invalidateQueries({ queryKey: CONVERSATIONS_QUERY_KEY });

  const viewedId = pageStore.get(viewingChatIdAtom);
  if (viewedId === null || !runs.some(({ conversation_id }) => String(conversation_id) === viewedId)) return;
  void readAgain(viewedId);
}

async function readAgain(conversationId: string): Promise<void> {
  try {
    const conversation = await getConversation(conversationId);
    queryClient.setQueryData(CONVERSATION_QUERY_KEY(conversationId), conversation);
  } catch (error) {
    log.warn('결과 대화 다시 읽기 실패', error);
  }
}
