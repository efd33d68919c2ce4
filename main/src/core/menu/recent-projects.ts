/** The most folders that a menu lists. */
export const MAX_RECENT_PROJECTS = 10;

/** The signed-in user's project folders. */
export interface RecentProjects {
  /** Absolute paths, the last used first; empty while nobody is signed in. */
  getRecentProjects(count: number): Promise<string[]>;
  clearRecentProjects(): void;
}
