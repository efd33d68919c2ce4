import type { DiagnosticLevel } from '#shared/diagnostics/event.ts';

/** Logs events of the diagnostics service itself. */
export type LogServiceEvent = (level: DiagnosticLevel, event: string, payload?: object) => void;
