import { ActivityFeed } from '#renderer/features/chat/activity/activity-feed.tsx';
import { responseKey } from '#renderer/features/chat/activity/response/use-stored-response.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import styles from './activity-page.module.css';
import { finished, responses, running } from './sample-calls.ts';

for (const [id, { whole, shown }] of Object.entries(responses)) {
  const known = { pages: [{ text: shown }], pageParams: [0] };
  queryClient.setQueryData(responseKey({ id, length: whole.length }), known);
}

/** What the agent did for answers, finished and under way, as wide as in the chat. */
export function ActivityPage() {
  const now = Date.now();
  return (
    <QueryProvider>
      <main className={styles.page}>
        <div className={styles.column}>
          <ActivityFeed activities={finished} writtenLength={0} durationMs={34_000} />
        </div>
        <div className={styles.column}>
          <ActivityFeed activities={finished} writtenLength={0} durationMs={64_000} />
        </div>
        <div className={styles.column}>
          <ActivityFeed activities={running} writtenLength={0} runningSince={now - 21_000} />
          <ActivityFeed activities={[]} writtenLength={0} runningSince={now} />
          <ActivityFeed activities={finished.slice(0, 3)} writtenLength={412} runningSince={now - 64_000} />
          <ActivityFeed activities={finished} writtenLength={0} durationMs={0} />
        </div>
      </main>
    </QueryProvider>
  );
}
