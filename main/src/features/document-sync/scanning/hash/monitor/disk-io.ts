/** What the process has read and written since it started, as far as the system counts it. */
export interface ProcessIo {
  byteCountersSupported: boolean;
  operationCountersSupported: boolean;
  /**
   * Running totals, so a single reading says nothing about speed; it takes two.
   */
  readBytesTotal?: number;
  writeBytesTotal?: number;
  readOperationCountTotal?: number;
  writeOperationCountTotal?: number;
}

export interface DiskPressure {
  source: 'process_io_proxy';
  supported: boolean;
  /**
   * Null means that the system doesn't count it, while 0 means that nothing was read.
   */
  readBps: number | null;
  writeBps: number | null;
}

/** The traffic since an earlier reading. */
export function measureDiskIo(before: ProcessIo | undefined, now: ProcessIo, windowMs: number) {
  // Null where the system doesn't count, 0 without an earlier reading. A total that has fallen
  // gives 0 too, not a negative amount.
  const deltaOf = (isSupported: boolean, field: keyof ProcessIo) => {
    if (!isSupported) return null;
    return before ? Math.max(0, Number(now[field] ?? 0) - Number(before[field] ?? 0)) : 0;
  };
  // 5000 bytes in 2000 ms are 2500 per second. An empty window gives 0 instead of a division by
  // zero, and null is passed on.
  const perSecond = (delta: number | null) => {
    if (delta === null) return null;
    return windowMs > 0 ? Math.round(delta / (windowMs / 1000)) : 0;
  };
  // The later reading decides what is supported; a field missing from either one counts as 0.
  const { byteCountersSupported, operationCountersSupported } = now;
  const readDelta = deltaOf(byteCountersSupported, 'readBytesTotal');
  const writeDelta = deltaOf(byteCountersSupported, 'writeBytesTotal');
  const readOpsDelta = deltaOf(operationCountersSupported, 'readOperationCountTotal');
  const writeOpsDelta = deltaOf(operationCountersSupported, 'writeOperationCountTotal');
  return {
    byteCountersSupported,
    operationCountersSupported,
    readTotal: now.readBytesTotal,
    writeTotal: now.writeBytesTotal,
    readDelta,
    writeDelta,
    readBps: perSecond(readDelta),
    writeBps: perSecond(writeDelta),
    readOpsTotal: now.readOperationCountTotal,
    writeOpsTotal: now.writeOperationCountTotal,
    readOpsDelta,
    writeOpsDelta,
    readOpsPerSecond: perSecond(readOpsDelta),
    writeOpsPerSecond: perSecond(writeOpsDelta),
  };
}

/**
 * Without a measurement both rates are null. A null read rate also marks the source as
 * unsupported, because it arises only where bytes aren't counted.
 */
export function diskPressureOf(io: ReturnType<typeof measureDiskIo> | undefined): DiskPressure {
  const readBps = io?.readBps ?? null;
  return {
    source: 'process_io_proxy',
    supported: readBps !== null,
    readBps,
    writeBps: io?.writeBps ?? null,
  };
}
