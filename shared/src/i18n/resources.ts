import enAdmin from './en/admin.json' with { type: 'json' };
import enAuth from './en/auth.json' with { type: 'json' };
import enBrowser from './en/browser.json' with { type: 'json' };
import enChat from './en/chat.json' with { type: 'json' };
import enCode from './en/code.json' with { type: 'json' };
import enCommon from './en/common.json' with { type: 'json' };
import enComputerUse from './en/computerUse.json' with { type: 'json' };
import enContent from './en/content.json' with { type: 'json' };
import enErrors from './en/errors.json' with { type: 'json' };
import enFile from './en/file.json' with { type: 'json' };
import enFileStatus from './en/fileStatus.json' with { type: 'json' };
import enMenu from './en/menu.json' with { type: 'json' };
import enOnboarding from './en/onboarding.json' with { type: 'json' };
import enProject from './en/project.json' with { type: 'json' };
import enScheduledJobs from './en/scheduledJobs.json' with { type: 'json' };
import enSettings from './en/settings.json' with { type: 'json' };
import enValidation from './en/validation.json' with { type: 'json' };
import enViewers from './en/viewers.json' with { type: 'json' };
import koAdmin from './ko/admin.json' with { type: 'json' };
import koAuth from './ko/auth.json' with { type: 'json' };
import koBrowser from './ko/browser.json' with { type: 'json' };
import koChat from './ko/chat.json' with { type: 'json' };
import koCode from './ko/code.json' with { type: 'json' };
import koCommon from './ko/common.json' with { type: 'json' };
import koComputerUse from './ko/computerUse.json' with { type: 'json' };
import koContent from './ko/content.json' with { type: 'json' };
import koErrors from './ko/errors.json' with { type: 'json' };
import koFile from './ko/file.json' with { type: 'json' };
import koFileStatus from './ko/fileStatus.json' with { type: 'json' };
import koMenu from './ko/menu.json' with { type: 'json' };
import koOnboarding from './ko/onboarding.json' with { type: 'json' };
import koProject from './ko/project.json' with { type: 'json' };
import koScheduledJobs from './ko/scheduledJobs.json' with { type: 'json' };
import koSettings from './ko/settings.json' with { type: 'json' };
import koValidation from './ko/validation.json' with { type: 'json' };
import koViewers from './ko/viewers.json' with { type: 'json' };

export const koreanResources = {
  common: koCommon,
  project: koProject,
  content: koContent,
  auth: koAuth,
  chat: koChat,
  file: koFile,
  menu: koMenu,
  settings: koSettings,
  errors: koErrors,
  viewers: koViewers,
  validation: koValidation,
  onboarding: koOnboarding,
  admin: koAdmin,
  fileStatus: koFileStatus,
  browser: koBrowser,
  computerUse: koComputerUse,
  code: koCode,
  scheduledJobs: koScheduledJobs,
};

export const englishResources = {
  common: enCommon,
  project: enProject,
  content: enContent,
  auth: enAuth,
  chat: enChat,
  file: enFile,
  menu: enMenu,
  settings: enSettings,
  errors: enErrors,
  viewers: enViewers,
  validation: enValidation,
  onboarding: enOnboarding,
  admin: enAdmin,
  fileStatus: enFileStatus,
  browser: enBrowser,
  computerUse: enComputerUse,
  code: enCode,
  scheduledJobs: enScheduledJobs,
};
