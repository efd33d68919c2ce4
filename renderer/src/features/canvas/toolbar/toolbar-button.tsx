import type { ReactNode } from 'react';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';

interface ToolbarButtonProps {
  icon: ReactNode;
  tooltip: string;
  active?: boolean;
  disabled?: boolean;
  /** Called when the button is pressed, before the editor loses its focus and selection. */
  onMouseDown(): void;
}

export function ToolbarButton({ icon, tooltip, active, disabled, onMouseDown }: ToolbarButtonProps) {
  return (
    <ToolButton
      label={tooltip}
      icon={icon}
      disabled={disabled}
      aria-pressed={active}
      onMouseDown={(event) => {
        event.preventDefault();
        if (event.button === 0) onMouseDown();
      }}
      // A click by the keyboard has no mouse events. Its `detail` is 0.
      onClick={({ detail }) => detail === 0 && onMouseDown()}
    />
  );
}
