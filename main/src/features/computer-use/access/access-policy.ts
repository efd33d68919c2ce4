import type {
  AllowedApp,
  AppCategory,
  ComputerPlatform,
  ComputerUseMode,
} from '#shared/computer-use/apps.ts';
import type { ConfigService } from '../../../core/config/config-service.ts';
import type { GetDriver, HelperInstalledApp } from '../driver/computer-driver.ts';
import {
  type AppCandidate,
  isSameName,
  type KnownApp,
  matchAppByName,
  matchAppByPartOfName,
  normalizeAppName,
  wholeNameOf,
  windowsAppOf,
} from './app-names.ts';
import { appCategoryOf } from './blocked-apps.ts';
import { type AppIdentity, isSameProgram } from './same-program.ts';

/** The decision about an application that the agent has asked for. */
export interface AppDecision {
  /** The name as the agent gave it. */
  requested: string;
  app: KnownApp | null;
  status: 'granted' | 'needs_approval' | 'blocked' | 'not_found';
  blockReason?: AppCategory;
  inAllowList: boolean;
}

/** Decides which applications a turn may control. */
export interface AccessPolicy {
  mode(): ComputerUseMode;
  allowList(): readonly AllowedApp[];
  addToAllowList(apps: readonly KnownApp[]): void;
  /**
   * Replaces entries that contain a name instead of an identifier by the application with exactly that name.
   */
  normalizeAllowList(): Promise<void>;
  isGranted(turnId: string, app: AppIdentity): boolean;
  isAllowListed(app: AppIdentity): boolean;
  grantedApps(turnId: string): KnownApp[];
  grant(turnId: string, apps: readonly KnownApp[], decision: 'once' | 'always'): void;
  endTurn(turnId: string): void;
  resolve(name: string): Promise<KnownApp | null>;
  decide(turnId: string, names: readonly string[]): Promise<AppDecision[]>;
  request(
    turnId: string,
    names: readonly string[],
  ): Promise<{ status: 'granted' | 'needs_card' | 'blocked'; apps: AppDecision[] }>;
  installed(): Promise<HelperInstalledApp[]>;
  /** Adds to names that other applications have as well what tells them apart. `resolve` knows these names. */
  tellApart(apps: readonly KnownApp[]): Promise<KnownApp[]>;
}

export interface AccessPolicyOptions {
  config: Pick<ConfigService, 'get' | 'set'>;
  driver: GetDriver;
  platform: ComputerPlatform;
}

const INSTALLED_MAX_AGE_MS = 5 * 60_000;
/** Shorter if a name was not found, since the application may just have been installed. */
const INSTALLED_MAX_AGE_FOR_MISSING_MS = 30_000;

export function createAccessPolicy({ config, driver, platform }: AccessPolicyOptions): AccessPolicy {
  /** The applications that the user has allowed, by turn. */
  const grants = new Map<string, readonly KnownApp[]>();
  let installedApps: { apps: HelperInstalledApp[]; takenAt: number } | undefined;

  // `get` also returns "allow_all" for its earlier name "auto", which is replaced in the settings here.
  if (config.get('computerUse.mode') === 'allow_all') config.set('computerUse.mode', 'allow_all');

  const mode = () => config.get('computerUse.mode');
  const allowList = () => config.get('computerUse.allowedApps');
  const isSame = (one: AppIdentity, other: AppIdentity) => isSameProgram(platform, one, other);
  const isAllowListed = (app: AppIdentity) => allowList().some((entry) => isSame(entry, app));
  /** Identifiers are unique on macOS, where applications may also be moved. */
  const identify = ({ id, name, path }: KnownApp): KnownApp =>
    platform === 'windows' && path ? { id, name, path } : { id, name };

  /** Without an identifier, an application can't be compared with the blocked ones and is refused. */
  function isGranted(turnId: string, app: AppIdentity): boolean {
    if (app.id === '' || appCategoryOf(platform, app.id)) return false;
    switch (mode()) {
      case 'off':
        return false;
      case 'ask':
        return grants.get(turnId)?.some((granted) => isSame(granted, app)) === true || isAllowListed(app);
      case 'allow_all':
        return true;
    }
  }

  function addToAllowList(apps: readonly KnownApp[]): void {
    const fresh = apps.filter((app) => !isAllowListed(app)).map(identify);
    config.set('computerUse.allowedApps', [...allowList(), ...fresh]);
  }

  async function installed(maxAge = INSTALLED_MAX_AGE_MS): Promise<HelperInstalledApp[]> {
    if (!installedApps || Date.now() - installedApps.takenAt >= maxAge) {
      const apps = await (await driver()).installedApps();
      installedApps = { apps, takenAt: Date.now() };
    }
    return installedApps.apps;
  }

  async function runningCandidates(): Promise<AppCandidate[]> {
    const apps = await (await driver()).runningApps();
    return apps
      .filter(({ id }) => id !== '')
      .map(({ id, name, path }) => ({ app: { id, name, path }, names: [name] }));
  }

  async function installedCandidates(maxAge?: number): Promise<AppCandidate[]> {
    const apps = await installed(maxAge);
    return apps.map(({ id, name, altName, path }) => ({ app: { id, name, path }, names: [name, altName] }));
  }

  /** An exact name counts more than a part of one, even if that application is running and the other is not. */
  async function resolve(name: string): Promise<KnownApp | null> {
    if (normalizeAppName(name) === '') return null;
    const blocked = platform === 'windows' && windowsAppOf(name);
    if (blocked) return blocked;
    const running = await runningCandidates();
    const search = async (maxAge: number) => {
      const installed = await installedCandidates(maxAge);
      return (
        matchAppByName(platform, installed, name) ??
        matchAppByPartOfName(platform, running, name) ??
        matchAppByPartOfName(platform, installed, name)
      );
    };
    return (
      matchAppByName(platform, running, name) ??
      (await search(INSTALLED_MAX_AGE_MS)) ??
      (await search(INSTALLED_MAX_AGE_FOR_MISSING_MS)) ??
      null
    );
  }

  async function decide(turnId: string, names: readonly string[]): Promise<AppDecision[]> {
    const decisions: AppDecision[] = [];
    for (const requested of names) {
      const app = await resolve(requested);
      if (!app) {
        decisions.push({ requested, app: null, status: 'not_found', inAllowList: false });
      } else if (!decisions.some((earlier) => earlier.app && isSame(earlier.app, app))) {
        decisions.push({ requested, ...decideOn(turnId, app) });
      }
    }
    return decisions;
  }

  function decideOn(turnId: string, app: KnownApp): Omit<AppDecision, 'requested'> {
    const known = { app: identify(app), inAllowList: isAllowListed(app) };
    const blockReason = appCategoryOf(platform, app.id);
    if (blockReason) return { ...known, status: 'blocked', blockReason };
    return { ...known, status: isGranted(turnId, app) ? 'granted' : 'needs_approval' };
  }

  return {
    mode,
    allowList,
    addToAllowList,
    isGranted,
    isAllowListed,
    resolve,
    decide,
    installed: () => installed(),

    async normalizeAllowList() {
      if (allowList().length === 0) return;
      const candidates = [...(await installedCandidates()), ...(await runningCandidates())];
      // No `await` from here on: an entry that the user removes in the meantime would be written back.
      const normalized: AllowedApp[] = [];
      let hasReplaced = false;
      for (const entry of allowList()) {
        const isKnown = candidates.some(({ app }) => isSame(entry, app));
        const meant = isKnown ? undefined : matchAppByName(platform, candidates, entry.id);
        const next = meant ? identify(meant) : entry;
        hasReplaced ||= meant !== undefined;
        if (!normalized.some((app) => isSame(app, next))) normalized.push(next);
      }
      if (hasReplaced) config.set('computerUse.allowedApps', normalized);
    },

    async tellApart(apps) {
      const candidates = [...(await installedCandidates()), ...(await runningCandidates())];
      return apps.map((app) => {
        const others = candidates.filter((other) => !isSame(app, other.app) && !isSame(other.app, app));
        const hasNamesake = others.some(({ names }) => names.some((name) => isSameName(name, app.name)));
        return { ...app, name: hasNamesake ? wholeNameOf(platform, app) : app.name };
      });
    },

    grantedApps(turnId) {
      const granted = grants.get(turnId) ?? [];
      const listed = mode() === 'ask' ? allowList() : [];
      const others = granted.filter((app) => !listed.some((entry) => isSame(entry, app)));
      return [...others, ...listed.map(identify)].filter((app) => isGranted(turnId, app));
    },

    grant(turnId, apps, decision) {
      const earlier = (grants.get(turnId) ?? []).filter((app) => !apps.some((other) => isSame(other, app)));
      grants.set(turnId, [...earlier, ...apps.map(identify)]);
      if (decision === 'always') addToAllowList(apps);
    },

    endTurn: (turnId) => void grants.delete(turnId),

    async request(turnId, names) {
      const apps = await decide(turnId, names);
      const usable = apps.filter(({ status }) => status === 'granted' || status === 'needs_approval');
      if (usable.length === 0) return { status: 'blocked', apps };
      return { status: usable.every(({ status }) => status === 'granted') ? 'granted' : 'needs_card', apps };
    },
  };
}
