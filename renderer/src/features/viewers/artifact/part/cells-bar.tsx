import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CellRange } from '#shared/service-api/cell-range.ts';
import { type ArtifactFile, attachFile } from './attach-file.ts';
import { type CellArea, cellAddressOf, parseCellAddress } from './cell-address.ts';
import styles from './part-bar.module.css';
import { PartBar } from './part-bar.tsx';

export interface ChosenCells {
  range: CellRange;
  values: readonly (readonly string[])[];
  /** The name of their sheet, in a workbook with several. */
  sheet?: string;
}

interface CellsBarProps {
  file: ArtifactFile;
  /** Typed, or that of the cells which are selected in the table. */
  address: string;
  onAddress(address: string): void;
  /** Returns what the cells contain, or undefined if the table has no such cells. */
  readCells(area: CellArea): ChosenCells | undefined;
}

/** Takes a range of cells as the part to change. Without one it is the whole table. */
export function CellsBar({ file, address, onAddress, readCells }: CellsBarProps) {
  const { t } = useTranslation('chat');
  const [refused, setRefused] = useState<string>();
  const errorId = useId();
  const isRefused = refused === address;

  const attach = () => {
    if (!address.trim()) return attachFile(file);
    const area = parseCellAddress(address);
    const cells = area && readCells(area);
    setRefused(cells ? undefined : address);
    if (!cells) return;
    const { range, values, sheet } = cells;
    const name = [sheet, cellAddressOf(range)].filter(Boolean).join(' · ');
    const text = values.map((row) => row.join('\t')).join('\n');
    attachFile(file, { part: { kind: 'cells', range }, name, text });
  };
  return (
    <PartBar onAttach={attach}>
      <input
        className={styles.range}
        value={address}
        spellCheck={false}
        placeholder={t('fileRevisionCellRange')}
        aria-label={t('fileRevisionCellRange')}
        aria-invalid={isRefused || undefined}
        aria-describedby={isRefused ? errorId : undefined}
        onChange={({ target }) => onAddress(target.value)}
      />
      <span id={errorId} role="alert" className={styles.error}>
        {isRefused && t('fileRevisionNoCells')}
      </span>
    </PartBar>
  );
}
