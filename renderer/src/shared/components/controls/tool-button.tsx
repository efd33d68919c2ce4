import { Toolbar } from 'radix-ui';
import type { ComponentProps } from 'react';
import { CompactSelect } from './compact-select.tsx';
import { IconButton } from './icon-button.tsx';

/** A button of a `Toolbar.Root`, which is one stop of the Tab key; the arrow keys lead from button to button. */
export function ToolButton(props: ComponentProps<typeof IconButton>) {
  return (
    <Toolbar.Button asChild>
      <IconButton {...props} />
    </Toolbar.Button>
  );
}

/** A select of a `Toolbar.Root`. Beside the buttons, and not one of them, it would catch the keys that lead back. */
export function ToolSelect<Value extends string>(props: ComponentProps<typeof CompactSelect<Value>>) {
  return (
    <CompactSelect {...props} wrapButton={(button) => <Toolbar.Button asChild>{button}</Toolbar.Button>} />
  );
}
