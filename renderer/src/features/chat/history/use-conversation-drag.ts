import i18next from 'i18next';
import { type DragEvent, type KeyboardEvent, useState } from 'react';
import { toast } from 'sonner';
import { useMoveConversation } from '../conversations/conversation-api.ts';

const DRAG_TYPE = 'application/x-torvan-conversation';

interface ConversationDrag {
  id: string;
  /** The conversation under the pointer. `position` is the side of it where the dragged one would be dropped. */
  overId: string | null;
  position: 'before' | 'after';
}

/** Lets users reorder conversations by dragging, or with Alt and an arrow key. */
export function useConversationDrag(ids: readonly number[], isEnabled: boolean) {
  const [drag, setDrag] = useState<ConversationDrag | null>(null);
  const move = useMoveConversation({ onError: () => toast.error(i18next.t('chat:conversationMoveFailed')) });
  const isOwn = ({ dataTransfer }: DragEvent) => drag !== null && dataTransfer.types.includes(DRAG_TYPE);
  const hover = (overId: string | null, position: ConversationDrag['position'] = 'before') =>
    setDrag((now) =>
      now && (now.overId !== overId || now.position !== position) ? { ...now, overId, position } : now,
    );
  const over = (id: string) => (event: DragEvent) => {
    if (!isOwn(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    const { top, height } = event.currentTarget.getBoundingClientRect();
    hover(id, event.clientY < top + height / 2 ? 'before' : 'after');
  };

  return {
    /** The properties of a row that can be dragged and dropped on. */
    dragPropsOf: (id: string) => ({
      draggable: isEnabled,
      'data-dragged': drag?.id === id || undefined,
      'data-drop': drag?.overId === id && drag.id !== id ? drag.position : undefined,
      onDragStart: ({ dataTransfer }: DragEvent) => {
        dataTransfer.setData(DRAG_TYPE, id);
        dataTransfer.effectAllowed = 'move';
        setDrag({ id, overId: null, position: 'before' });
      },
      onDragEnter: over(id),
      onDragOver: over(id),
      onDrop: (event: DragEvent) => {
        if (!drag || !isOwn(event)) return;
        event.preventDefault();
        if (drag.id !== id) move.mutate({ id: drag.id, target_id: Number(id), position: drag.position });
        setDrag(null);
      },
      onDragEnd: () => setDrag(null),
      onKeyDown: (event: KeyboardEvent) => {
        const isUp = event.key === 'ArrowUp';
        if (!isEnabled || !event.altKey || (!isUp && event.key !== 'ArrowDown')) return;
        event.preventDefault();
        const target = ids[ids.indexOf(Number(id)) + (isUp ? -1 : 1)];
        if (target !== undefined) move.mutate({ id, target_id: target, position: isUp ? 'before' : 'after' });
      },
    }),
    leaveList: ({ currentTarget, relatedTarget }: DragEvent) => {
      if (!currentTarget.contains(relatedTarget as Node | null)) hover(null);
    },
  };
}
