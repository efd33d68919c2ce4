import type { ToolRefusal } from '#shared/code/events.ts';

/** What the agent hears when a step is refused. It can then say or try something else. */
export const refusals: Record<ToolRefusal, string> = {
  rejected: '사용자가 허락하지 않았습니다.',
  outdated:
    'Nothing was written, since the file holds something that you have not read. Read it, then change it again.',
};

/** Which refusal these words tell, if any. */
export function refusalOf(message = ''): ToolRefusal | undefined {
  return (['rejected', 'outdated'] as const).find((refusal) => message.includes(refusals[refusal]));
}
