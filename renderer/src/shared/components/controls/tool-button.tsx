import { Toolbar } from 'radix-ui';
import type { ComponentProps } from 'react';
import { IconButton } from './icon-button.tsx';

/** A button of a `Toolbar.Root`, which is one stop of the Tab key; the arrow keys lead from button to button. */
export function ToolButton(props: ComponentProps<typeof IconButton>) {
  return (
    <Toolbar.Button asChild>
      <IconButton {...props} />
    </Toolbar.Button>
  );
}
