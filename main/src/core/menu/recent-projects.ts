/** The maximum number of folders in a menu. */
export const MAX_RECENT_PROJECTS = 10;

/** The signed-in user's project folders. */
export interface RecentProjects {
  /** Absolute paths, most recently used first; empty while nobody is signed in. */
  getRecentProjects(count: number): Promise<string[]>;
  clearRecentProjects(): void;
}
