import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';

interface AllowSet {
  isOn: () => boolean;
  modules: readonly string[];
  /** Without it, every event of these modules. */
  events?: ReadonlySet<string>;
}

/** The events of document sync that are always written. All others need `documentSyncDiagnosticsEnabled`. */
const allowSets: readonly AllowSet[] = [
  { isOn: () => limits.documentSyncScanSummaryDiagnosticsEnabled, modules: ['folder-scanner'] },
  {
    isOn: () => limits.documentSyncScanSummaryDiagnosticsEnabled,
    modules: ['sync-cycle'],
    events: new Set([
      'scan_cycle_started',
      'scan_cycle_discarded',
      'scan_entries_validated',
      'folder_snapshot_diffed',
      'scan_cycle_idle_summary',
      'scan_cycle_finished',
      'scan_cycle_failed',
    ]),
  },
  {
    isOn: () => limits.documentSyncScanSummaryDiagnosticsEnabled,
    modules: ['sync-flow'],
    events: new Set(['scan_polling_backoff_scheduled']),
  },
  {
    isOn: () => limits.documentSyncHashSummaryDiagnosticsEnabled,
    modules: ['file-hasher'],
    events: new Set([
      'hash_system_profile',
      'hash_cache_batch_finished',
      'hash_stat_failed',
      'hash_runtime_snapshot',
      'hash_batch_finished',
      'hash_worker_tuning_sample',
    ]),
  },
  {
    isOn: () => limits.documentSyncUploadSummaryDiagnosticsEnabled,
    modules: ['upload-ticket', 'file-uploader'],
    events: new Set([
      'upload_ticket_batch_finished',
      'upload_ticket_batch_failed',
      'file_upload_adaptive_window',
      'file_upload_batch_finished',
      'file_upload_failed',
      'file_upload_deferred_unstable',
      'invalid_upload_fields',
    ]),
  },
  {
    isOn: () => limits.documentSyncRefreshTraceDiagnosticsEnabled,
    modules: ['doc-sync-ipc', 'sync-flow', 'document-registry'],
    events: new Set([
      'doc_sync_flow_started',
      'doc_sync_flow_stopped',
      'folder_not_found_dialog_requested',
      'folder_not_found_dialog_finished',
      'folder_not_found_dialog_failed',
      'doc_sync_refresh_ipc_started',
      'doc_sync_refresh_ipc_finished',
      'doc_sync_refresh_ipc_failed',
      'doc_sync_refresh_requested',
      'document_update_sent',
      'document_registry_fetch_finished',
      'document_registry_fetch_failed',
      'document_registry_update_sent',
    ]),
  },
  {
    isOn: () => limits.documentSyncRefreshTraceDiagnosticsEnabled,
    modules: ['renderer-broadcaster'],
    events: new Set(['file_tree_update_sent', 'hash_update_sent', 'job_progress_sent']),
  },
  {
    isOn: () => limits.documentSyncRefreshTraceDiagnosticsEnabled,
    modules: ['job-manager'],
    events: new Set(['job_queue_state_changed', 'job_file_changed_exhausted']),
  },
  {
    isOn: () => limits.documentSyncRefreshTraceDiagnosticsEnabled,
    modules: ['runtime-config'],
    events: new Set(['document_sync_runtime_config_resolved']),
  },
  {
    isOn: () => limits.documentSyncRefreshTraceDiagnosticsEnabled,
    modules: ['service'],
    events: new Set([
      'doc_sync_force_refresh_file_requested',
      'doc_sync_force_refresh_requested',
      'doc_sync_service_initialized',
      'doc_sync_service_start_failed',
      'doc_sync_service_start_requested',
      'doc_sync_service_started',
      'doc_sync_service_stop_failed',
      'doc_sync_service_stop_requested',
      'doc_sync_service_stopped',
    ]),
  },
];

/** Document sync has too many events to store all of them. */
export function isEventEnabled(component: string, event: string): boolean {
  if (limits.documentSyncDiagnosticsEnabled) return true;
  return allowSets.some(
    ({ isOn, modules, events }) => modules.includes(component) && (events?.has(event) ?? true) && isOn(),
  );
}
