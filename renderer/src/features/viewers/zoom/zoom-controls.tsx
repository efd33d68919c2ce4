import { Minus, Plus } from 'lucide-react';
import { Toolbar } from 'radix-ui';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Tool, ToolButton } from '#renderer/shared/components/controls/tool-button.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import styles from './zoom-controls.module.css';

const ZOOM_STEP = 1.25;

interface ZoomControlsProps {
  zoom: number;
  onZoom(zoom: number): void;
  /** What a press on the percentage does. */
  resetLabel: string;
  /** How it goes without the buttons. */
  hint: string;
  children?: ReactNode;
}

/** The zoom buttons in the corner of a picture or web page, visible while the pointer is over it. */
export function ZoomControls({ zoom, onZoom, resetLabel, hint, children }: ZoomControlsProps) {
  const { t } = useTranslation('viewers');
  return (
    <Toolbar.Root className={styles.controls} aria-label={t('pdf.zoom')}>
      <ToolButton
        label={t('imageZoomOut')}
        icon={<Minus size={16} />}
        onClick={() => onZoom(zoom / ZOOM_STEP)}
      />
      <Tooltip content={`${resetLabel} · ${hint}`}>
        <Tool className={styles.reset} onClick={() => onZoom(1)}>
          {`${Math.round(zoom * 100)}%`}
        </Tool>
      </Tooltip>
      <ToolButton
        label={t('imageZoomIn')}
        icon={<Plus size={16} />}
        onClick={() => onZoom(zoom * ZOOM_STEP)}
      />
      {children}
    </Toolbar.Root>
  );
}
