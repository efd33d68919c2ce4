import type { DatabaseSync, StatementSync } from 'node:sqlite';

export interface IntegratedSource {
  path: string;
  /** Name of the link in the project folder. */
  linkName: string;
  /** Tells the folder from all others, whatever it is called; projects of earlier versions get it with time. */
  mark?: string;
}

/** A project that consists of links to several folders. */
export interface IntegratedProject {
  id: number;
  projectId: number;
  userId: number;
  name: string;
  projectPath: string;
  sources: IntegratedSource[];
  createdAt: number;
}

type Row = Omit<IntegratedProject, 'sources'> & { sources: string };

const COLUMNS = `id, project_id AS projectId, user_id AS userId, name, project_path AS projectPath, sources,
  created_at AS createdAt`;

export class IntegratedProjectStore {
  readonly #selectAll: StatementSync;
  readonly #selectOne: StatementSync;
  readonly #insert: StatementSync;

  constructor({ db }: { db: DatabaseSync }) {
    db.exec(`
      CREATE TABLE IF NOT EXISTS integrated_project (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        project_id INTEGER NOT NULL,
        user_id INTEGER NOT NULL,
        name TEXT NOT NULL,
        project_path TEXT NOT NULL,
        sources TEXT NOT NULL,
        created_at INTEGER NOT NULL
      );
      CREATE UNIQUE INDEX IF NOT EXISTS idx_integrated_project_project_user
        ON integrated_project (project_id, user_id);
    `);
    this.#selectAll = db.prepare(`
      SELECT ${COLUMNS} FROM integrated_project WHERE user_id = ? ORDER BY created_at DESC, id DESC
    `);
    this.#selectOne = db.prepare(`
      SELECT ${COLUMNS} FROM integrated_project WHERE project_id = ? AND user_id = ?
    `);
    this.#insert = db.prepare(`
      INSERT OR REPLACE INTO integrated_project (project_id, user_id, name, project_path, sources, created_at)
      VALUES (:projectId, :userId, :name, :projectPath, :sources, :createdAt)
    `);
  }

  /** Newest first; invalid rows are skipped. */
  list(userId: number): IntegratedProject[] {
    const rows = this.#selectAll.all(userId) as unknown as Row[];
    return rows.flatMap((row) => parseIntegratedProjectRow(row) ?? []);
  }

  findByProjectId(projectId: number, userId: number): IntegratedProject | null {
    const row = this.#selectOne.get(projectId, userId) as unknown as Row | undefined;
    return row ? parseIntegratedProjectRow(row) : null;
  }

  /** Replaces what was known of the project. */
  insert(project: Omit<IntegratedProject, 'id'>): IntegratedProject {
    const { lastInsertRowid } = this.#insert.run({ ...project, sources: JSON.stringify(project.sources) });
    return { ...project, id: Number(lastInsertRowid) };
  }
}

function parseIntegratedProjectRow(row: Row): IntegratedProject | null {
  try {
    const sources: unknown = JSON.parse(row.sources);
    return Array.isArray(sources) ? { ...row, sources: sources.filter(isSource) } : null;
  } catch {
    return null;
  }
}

function isSource(value: unknown): value is IntegratedSource {
  const { path, linkName } = (value ?? {}) as Partial<IntegratedSource>;
  return typeof path === 'string' && typeof linkName === 'string';
}
