import { Toolbar } from 'radix-ui';
import type { ComponentProps, KeyboardEvent } from 'react';
import { CompactSelect } from './compact-select.tsx';
import { IconButton } from './icon-button.tsx';

/** A part of a `Toolbar.Root`, which is one stop of the Tab key; the arrow keys lead from part to part. */
export function Tool(props: ComponentProps<typeof Toolbar.Button>) {
  return <Toolbar.Button {...props} onKeyDown={moveFocus} />;
}

export function ToolButton(props: ComponentProps<typeof IconButton>) {
  return (
    <Tool asChild>
      <IconButton {...props} />
    </Tool>
  );
}

/** Beside the parts of its toolbar, and not one of them, it would catch the keys that lead back. */
export function ToolSelect<Value extends string>(props: ComponentProps<typeof CompactSelect<Value>>) {
  return <CompactSelect {...props} wrapButton={(button) => <Tool asChild>{button}</Tool>} />;
}

/** At once: the toolbar itself does it a moment later, and takes the focus from what the next key has opened by then. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget, key, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (event.defaultPrevented || ctrlKey || metaKey || altKey || shiftKey) return;
  const toolbar = currentTarget.closest('[role="toolbar"]');
  const tools = [
    ...(toolbar?.querySelectorAll<HTMLElement>('[data-radix-collection-item]:not(:disabled)') ?? []),
  ];
  const place = tools.indexOf(currentTarget);
  const next = { ArrowLeft: place - 1, ArrowRight: (place + 1) % tools.length, Home: 0, End: -1 }[key];
  if (next === undefined) return;
  event.preventDefault();
  tools.at(next)?.focus();
}
