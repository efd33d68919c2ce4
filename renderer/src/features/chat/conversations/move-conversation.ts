import type { MoveConversationRequest } from '#shared/service-api/conversations.ts';

/** Returns the list with one conversation moved before or after another. */
export function moveConversation<Listed extends { id: number }>(
  conversations: Listed[],
  { id, target_id: target, position }: { id: string } & MoveConversationRequest,
): Listed[] {
  const moved = conversations.find((each) => String(each.id) === id);
  const others = conversations.filter((each) => each !== moved);
  const place = others.findIndex((each) => each.id === target);
  if (!moved || place === -1) return conversations;
  return others.toSpliced(place + (position === 'after' ? 1 : 0), 0, moved);
}
