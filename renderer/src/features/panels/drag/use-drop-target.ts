import { type DragEvent, useState } from 'react';

interface DropTargetOptions {
  /** Whether this drag may land here, and as what; another one passes on to what lies beneath. */
  accepts: () => 'copy' | 'move' | undefined;
  onDragOver?: (event: DragEvent) => void;
  onDragLeave?: () => void;
  onDrop: (event: DragEvent) => void;
}

/** Tells whether a drag is over an element that would take it, also while it moves between its children. */
export function useDropTarget({ accepts, onDragOver, onDragLeave, onDrop }: DropTargetOptions) {
  const [isOver, setIsOver] = useState(false);

  const take = (event: DragEvent) => {
    const dropEffect = accepts();
    if (!dropEffect) return false;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = dropEffect;
    return true;
  };
  const leave = () => {
    setIsOver(false);
    onDragLeave?.();
  };
  const hover = (event: DragEvent) => {
    if (!take(event)) return;
    setIsOver(true);
    onDragOver?.(event);
  };
  const dropHandlers = {
    onDragEnter: hover,
    onDragOver: hover,
    onDragLeave: ({ relatedTarget, currentTarget }: DragEvent) => {
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) leave();
    },
    onDrop: (event: DragEvent) => {
      if (take(event)) onDrop(event);
      leave();
    },
  };
  return { isOver, dropHandlers };
}
