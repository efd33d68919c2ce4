/** The options in the order shown. The values are sent to the service; the last option may ask for a text. */

export const ROLE_OPTIONS = [
  { value: 'finance', labelKey: 'role.finance' },
  { value: 'hr_ga', labelKey: 'role.hr_ga' },
  { value: 'biz_dev', labelKey: 'role.biz_dev' },
  { value: 'marketing', labelKey: 'role.marketing' },
  { value: 'strategy', labelKey: 'role.strategy' },
  { value: 'legal_admin', labelKey: 'role.legal_admin' },
  { value: 'research', labelKey: 'role.research' },
] as const;

export const JTBD_OPTIONS = [
  { value: 'search', labelKey: 'jtbd.search' },
  { value: 'summary', labelKey: 'jtbd.summary' },
  { value: 'data_org', labelKey: 'jtbd.data_org' },
  { value: 'insight', labelKey: 'jtbd.insight' },
  { value: 'draft', labelKey: 'jtbd.draft' },
  { value: 'curiosity', labelKey: 'jtbd.curiosity' },
] as const;

export const COMPANY_SIZE_OPTIONS = [
  { value: '1-10', labelKey: 'profile.size_1_10' },
  { value: '11-100', labelKey: 'profile.size_11_100' },
  { value: '101-500', labelKey: 'profile.size_101_500' },
  { value: '501+', labelKey: 'profile.size_501_plus' },
] as const;

export const CHANNEL_OPTIONS = [
  { value: 'blog', labelKey: 'channel.blog' },
  { value: 'referral', labelKey: 'channel.referral' },
  { value: 'social', labelKey: 'channel.social' },
  { value: 'community', labelKey: 'channel.community' },
  { value: 'search', labelKey: 'channel.search' },
] as const;

export const roles = [...ROLE_OPTIONS.map(({ value }) => value), 'etc'] as const;
export const jobs = JTBD_OPTIONS.map(({ value }) => value);
export const companySizes = COMPANY_SIZE_OPTIONS.map(({ value }) => value);
export const channels = [...CHANNEL_OPTIONS.map(({ value }) => value), 'other'] as const;

export type Role = (typeof roles)[number];
export type Job = (typeof jobs)[number];
export type CompanySize = (typeof companySizes)[number];
export type Channel = (typeof channels)[number];
