import { ActivityFeed } from '#renderer/features/chat/activity/activity-feed.tsx';
import { AnswerPlan } from '#renderer/features/chat/activity/answer-plan.tsx';
import { AnswerNotice } from '#renderer/features/chat/answer/answer-notice.tsx';
import { BlockEvidence } from '#renderer/features/chat/evidence/block-evidence.tsx';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import type { Activity, Plan } from '#shared/service-api/conversations.ts';
import styles from './activity-page.module.css';

type Steps = Extract<Plan, { kind: 'steps' }>['items'];

const titles = [
  'Open lab.example.com',
  'Write GW-200 in the field Product',
  '시험 성적서 첨부하기, 파일 이름이 아주 길어서 한 줄에 들어가지 않아도 다 읽을 수 있게',
  'Send the request',
];

function plan(...statuses: Steps[number]['status'][]): Plan {
  return { kind: 'steps', items: titles.map((title, i) => ({ title, status: statuses[i] ?? 'pending' })) };
}

const tasks: Plan = {
  kind: 'tasks',
  items: [
    { title: 'When does the agreement end?', status: 'completed' },
    { title: 'What is their fax number?', status: 'skipped' },
  ],
};

const checks: Activity[] = [
  { id: '1', tool: 'search_content', status: 'completed', detail: 'drip tray', duration_ms: 1200 },
  { id: '2', tool: 'citing', phase: 'citing', status: 'completed', duration_ms: 600 },
  { id: '3', tool: 'numcheck', phase: 'numcheck', status: 'running' },
];

/** What an answer says about itself: its plan, its checks, and why it stopped early. */
export function AnswersPage() {
  const since = Date.now() - 18_000;
  return (
    <QueryProvider>
      <main className={styles.page}>
        <div className={styles.column}>
          <div>
            <ActivityFeed activities={[]} writtenLength={0} runningSince={since} hasPlan />
            <AnswerPlan plan={plan('completed', 'completed', 'in_progress')} isRunning />
          </div>
          <AnswerPlan plan={plan('completed', 'in_progress')} isRunning={false} />
        </div>
        <div className={styles.column}>
          <AnswerPlan plan={plan('completed', 'completed', 'blocked')} isRunning />
          <AnswerPlan plan={tasks} isRunning />
          <BlockEvidence count={1} needsCheck isOpen={false} onToggle={() => {}}>
            {null}
          </BlockEvidence>
          <ActivityFeed activities={checks} writtenLength={0} runningSince={since} />
        </div>
        <div className={styles.column}>
          <AnswerNotice errorType="time" hasResults onRetry={() => {}} />
          <AnswerNotice errorType="calls" onRetry={() => {}} />
          <AnswerNotice errorType="output" onRetry={() => {}} />
          <AnswerNotice errorType="storage" onRetry={() => {}} />
        </div>
      </main>
    </QueryProvider>
  );
}
