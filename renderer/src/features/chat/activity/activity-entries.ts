import type { Activity } from '#shared/service-api/conversations.ts';

export interface ShownActivity extends Activity {
  /** When this page was first told of the call. Unknown for calls of stored answers. */
  startedAt?: number;
}

/** Consecutive calls of the same tool, usually only one. */
export interface CallGroup {
  id: string;
  tool: string;
  calls: ShownActivity[];
}

/** Consecutive calls that serve the same step of the agent's work. */
export interface ActivityStep {
  id: string;
  title?: string;
  groups: CallGroup[];
}

export type ActivityEntry = CallGroup | ActivityStep;

/** Groups consecutive calls by step and tool. Calls without a step are listed between the steps. */
export function arrangeActivities(activities: readonly ShownActivity[]): ActivityEntry[] {
  return splitWhereDifferent(activities, ({ step }) => step?.id).flatMap((calls): ActivityEntry[] => {
    const groups = splitWhereDifferent(calls, ({ tool }) => tool).map((group) => ({
      id: group[0].id,
      tool: group[0].tool,
      calls: group,
    }));
    const [{ id, step }] = calls;
    return step ? [{ id: `step ${id}`, title: step.title, groups }] : groups;
  });
}

export function countCalls(entry: ActivityEntry): number {
  return 'groups' in entry ? entry.groups.flatMap(({ calls }) => calls).length : entry.calls.length;
}

type Run<Item> = [Item, ...Item[]];

function splitWhereDifferent<Item>(items: readonly Item[], keyOf: (item: Item) => unknown): Run<Item>[] {
  const runs: Run<Item>[] = [];
  for (const item of items) {
    const last = runs.at(-1);
    if (last && keyOf(last[0]) === keyOf(item)) last.push(item);
    else runs.push([item]);
  }
  return runs;
}
