import type { DiagnosticLevel } from '#shared/diagnostics/event.ts';

/** Records what the diagnostics service itself does, beside everything else in the log. */
export type LogServiceEvent = (level: DiagnosticLevel, event: string, payload?: object) => void;
