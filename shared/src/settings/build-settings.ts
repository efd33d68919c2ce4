import type { LanguageCode } from '../i18n/language.ts';

/** What a deployment decides, with no user interface. Read it through `buildSettings()` of the process. */
export interface BuildSettings {
  apiBaseUrl: string;
  surveyListingPath: string;
  /** The browser session that every window, the page protocol and the main process's requests share. */
  sharedSessionPartition: string;
  /** Keeps the user data of different services apart; empty for the product's own. */
  backendStateNamespace: string;
  /** Builds of different channels keep what they know of documents apart. */
  releaseChannel: string;

  googleSignInEnabled: boolean;
  emailVerificationEnabled: boolean;
  surveyEnabled: boolean;

  autoUpdateEnabled: boolean;
  autoUpdateIntervalMs: number;
  /** `{platform}` and `{arch}` stand for the machine's own. */
  updateFeedUrl: string;
  onPremisesUpdateOrigin: string | null;
  differentialDownloadEnabled: boolean;

  downloadPageBaseUrl: string;
  docsBaseUrl: string;
  assetsBaseUrl: string;
  /** Where people write to those who run the service. */
  customerChatUrl: string;
  feedbackFormUrls: Record<LanguageCode, string>;
  learnMoreMenuEnabled: boolean;

  /** What the service knows documents by. */
  hashMode: 'md5';
  /** Hashes that were kept under another version are forgotten. */
  hashAlgorithmVersion: string;

  diagnosticsHttpUploadDefault: boolean;
  errorReportingEnabled: boolean;
  errorReportingEndpoint: string;
  scopeGroupModeToggle: boolean;
  /** Lets people set how often folders are looked at, and which files count, for all folders and for each. */
  customSyncConfig: boolean;

  /** In development: a folder to offer to a user who has never connected one. */
  firstFolder: string;
}

export const productionSettings: BuildSettings = {
  apiBaseUrl: 'https://api.torvan.example',
  surveyListingPath: '/users/survey',
  sharedSessionPartition: 'persist:torvan',
  backendStateNamespace: '',
  releaseChannel: 'stable',
  googleSignInEnabled: true,
  emailVerificationEnabled: true,
  surveyEnabled: true,
  autoUpdateEnabled: true,
  autoUpdateIntervalMs: 4 * 60 * 60 * 1000,
  updateFeedUrl: 'https://updates.torvan.example/{platform}/{arch}',
  onPremisesUpdateOrigin: null,
  differentialDownloadEnabled: true,
  downloadPageBaseUrl: 'https://torvan.example',
  docsBaseUrl: 'https://docs.torvan.example',
  assetsBaseUrl: 'https://assets.torvan.example',
  customerChatUrl: 'https://torvan.example/contact',
  feedbackFormUrls: {
    ko: 'https://torvan.example/feedback/ko',
    en: 'https://torvan.example/feedback/en',
  },
  learnMoreMenuEnabled: true,
  hashMode: 'md5',
  hashAlgorithmVersion: '1',
  diagnosticsHttpUploadDefault: true,
  errorReportingEnabled: false,
  errorReportingEndpoint: '',
  scopeGroupModeToggle: true,
  customSyncConfig: false,
  firstFolder: '',
};
