import { useMouseEventsBlock } from '#renderer/features/panels/use-mouse-events-block.ts';
import { type ResizeDragOptions, useResizeDrag } from './use-resize-drag.ts';

type ColumnDragOptions = Pick<ResizeDragOptions, 'onStart' | 'onMove' | 'onEnd'> & {
  /** Under which it keeps the pointer from pages inside this one. */
  name: string;
  cursor?: string;
};

export function useColumnDrag({ name, cursor = 'col-resize', onStart, onMove, onEnd }: ColumnDragOptions) {
  const { block, release } = useMouseEventsBlock(name);
  return useResizeDrag({
    cursor,
    onStart: (event) => {
      block();
      onStart?.(event);
    },
    onMove,
    onEnd: (event) => {
      onEnd?.(event);
      release();
    },
    onCancel: release,
  });
}
