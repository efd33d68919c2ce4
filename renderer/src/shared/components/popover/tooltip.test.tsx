// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import '../../testing/clean-dom.ts';
import { PopoverLayer } from './popover-layer.tsx';
import { Tooltip } from './tooltip.tsx';

test('a tooltip goes once its button has been used by keyboard, as what it does may move the button', async () => {
  const user = userEvent.setup();
  render(
    <PopoverLayer>
      <Tooltip content="note">
        <button type="button">Open</button>
      </Tooltip>
    </PopoverLayer>,
  );
  await user.tab();
  expect(screen.queryByRole('tooltip')).not.toBeNull();
  await user.keyboard('{Enter}');
  expect(screen.queryByRole('tooltip')).toBeNull();
});
