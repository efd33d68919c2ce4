import type { LanguageCode } from '../i18n/language.ts';

/** What a deployment decides, with no user interface. Read it through `buildSettings()` of the process. */
export const productionSettings = {
  apiBaseUrl: 'https://api.torvan.example',
  surveyListingPath: '/users/survey',
  /** The browser session that every window, the page protocol and the main process's requests share. */
  sharedSessionPartition: 'persist:torvan',
  /** Keeps the user data of different services apart; empty for the product's own. */
  backendStateNamespace: '',
  /** Builds of different channels keep what they know of documents apart. */
  releaseChannel: 'stable',

  googleSignInEnabled: true,
  emailVerificationEnabled: true,
  surveyEnabled: true,

  autoUpdateEnabled: true,
  autoUpdateIntervalMs: 4 * 60 * 60 * 1000,
  /** `{platform}` and `{arch}` stand for the machine's own. */
  updateFeedUrl: 'https://updates.torvan.example/{platform}/{arch}',
  onPremisesUpdateOrigin: null as string | null,
  differentialDownloadEnabled: true,

  downloadPageBaseUrl: 'https://torvan.example',
  docsBaseUrl: 'https://docs.torvan.example',
  assetsBaseUrl: 'https://assets.torvan.example',
  /** Where people write to those who run the service. */
  customerChatUrl: 'https://torvan.example/contact',
  feedbackFormUrls: {
    ko: 'https://torvan.example/feedback/ko',
    en: 'https://torvan.example/feedback/en',
  } satisfies Record<LanguageCode, string>,
  learnMoreMenuEnabled: true,

  /** The digest by which the service knows documents. */
  hashMode: 'md5' as const,
  /** Hashes that were stored under another version are discarded. */
  hashAlgorithmVersion: '1',

  codeEnabled: true,
  /** Where the coding agent finds its models; empty for the service itself. */
  codeServiceBaseUrl: '',

  diagnosticsHttpUploadDefault: true,
  errorReportingEnabled: false,
  errorReportingEndpoint: '',
  scopeGroupModeToggle: true,
  /** Lets people set how often folders are scanned, and which files count, for all folders and for each. */
  customSyncConfig: false,

  /** In development: a folder to offer to a user who has never connected one. */
  firstFolder: '',
};

export type BuildSettings = typeof productionSettings;
