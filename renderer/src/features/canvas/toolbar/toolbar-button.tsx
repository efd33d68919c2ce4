import type { ReactNode } from 'react';
import { ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';

interface ToolbarButtonProps {
  icon: ReactNode;
  tooltip: string;
  active?: boolean;
  disabled?: boolean;
  /** Acts on press, before the editor could lose its focus and what is selected. */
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
      // Keys press buttons without a mouse.
      onClick={({ detail }) => detail === 0 && onMouseDown()}
    />
  );
}
