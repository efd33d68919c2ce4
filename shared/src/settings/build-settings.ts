import type { LanguageCode } from '../i18n/language.ts';

/** Settings of a deployment that users can't change. Read them through `buildSettings()` of the process. */
export const productionSettings = {
  apiBaseUrl: 'https://api.torvan.example',
  surveyListingPath: '/users/survey',
  /** The session shared by all windows, the page protocol and the requests of the main process. */
  sharedSessionPartition: 'persist:torvan',
  /** Separates the user data of different services; empty for the default service. */
  backendStateNamespace: '',
  /** Each channel has its own document databases. */
  releaseChannel: 'stable',

  googleSignInEnabled: true,
  emailVerificationEnabled: true,
  surveyEnabled: true,

  autoUpdateEnabled: true,
  autoUpdateIntervalMs: 4 * 60 * 60 * 1000,
  /** `{platform}` and `{arch}` are replaced. */
  updateFeedUrl: 'https://updates.torvan.example/{platform}/{arch}',
  /** Only where the service runs on the customer's own premises: updates come from there alone. */
  onPremisesUpdateOrigin: null as string | null,
  differentialDownloadEnabled: true,

  downloadPageBaseUrl: 'https://torvan.example',
  docsBaseUrl: 'https://docs.torvan.example',
  assetsBaseUrl: 'https://assets.torvan.example',
  /** Support page of the operator. */
  customerChatUrl: 'https://torvan.example/contact',
  feedbackFormUrls: {
    ko: 'https://torvan.example/feedback/ko',
    en: 'https://torvan.example/feedback/en',
  } satisfies Record<LanguageCode, string>,
  learnMoreMenuEnabled: true,

  /** The digest that identifies documents on the service. */
  hashMode: 'md5' as const,
  /** Stored hashes of other versions are discarded. */
  hashAlgorithmVersion: '1',

  codeEnabled: true,
  /** Where the coding agent finds its models; empty for the service itself. */
  codeServiceBaseUrl: '',
  /** Hosts that the coding agent reaches without asking; a leading dot stands for all subdomains. */
  codeAllowedHosts: [
    'registry.npmjs.org',
    'registry.yarnpkg.com',
    'nodejs.org',
    'pypi.org',
    'files.pythonhosted.org',
    'github.com',
    'api.github.com',
    'codeload.github.com',
    '.githubusercontent.com',
    'crates.io',
    '.crates.io',
    'proxy.golang.org',
    'sum.golang.org',
  ],
  /** Receives the agent's web searches once they are approved. */
  codeSearchHost: 'mcp.exa.ai',
  /** Allowed in folders where the user grants access to AWS. */
  codeAwsHosts: '.amazonaws.com',

  /** The agent's tools for commands and files of this computer, and for documents that Office has open. */
  pcToolsEnabled: false,
  officeToolsEnabled: false,
  /** In development on Linux: the helper program through which the agent controls the desktop. */
  computerUseHelper: '',

  diagnosticsHttpUploadDefault: true,
  errorReportingEnabled: false,
  errorReportingEndpoint: '',
  scopeGroupModeToggle: true,
  /** Shows settings for the scan interval and file patterns, globally and per folder. */
  customSyncConfig: false,

  /** In development: offered to users without any folder. */
  firstFolder: '',
};

export type BuildSettings = typeof productionSettings;
