import path from 'node:path';
import { type BrowserWindow, type Dialog, dialog } from 'electron';
import type { Translate } from '../../core/i18n/i18n-service.ts';
import { type ProjectWindowsOptions, windowsOfProject } from '../../core/windows/project-windows.ts';
import { isFolder } from './folders/folder-state.ts';
import type { ProjectService } from './registry/project-service.ts';

export interface FolderLinksOptions extends ProjectWindowsOptions {
  projectService: Pick<
    ProjectService,
    'ensureProjectId' | 'getProjectId' | 'hasProject' | 'findMissingFolder' | 'moveProject' | 'renewProject'
  >;
  translate: Translate;
  dialogs?: Pick<Dialog, 'showMessageBox'>;
  reloadWindow(window: BrowserWindow): void;
}

/**
 * Brings folders and projects together again that have lost each other. As a new project a folder would be without its
 * chats, groups and exclude rules, and only its user knows whether it is the same, so they are asked.
 */
export class FolderLinks {
  readonly #options: FolderLinksOptions;
  readonly #unknownProjects = new Set<number>();

  constructor(options: FolderLinksOptions) {
    this.#options = options;
  }

  /** Before a folder gets a project: it may be a missing one of the same name. False if its user doesn't say. */
  async settle(window: BrowserWindow | null, folderPath: string): Promise<boolean> {
    const { projectService } = this.#options;
    if (projectService.getProjectId(folderPath) !== null) return true;
    const missingPath = await projectService.findMissingFolder(path.basename(folderPath));
    if (missingPath === undefined || !(await isFolder(folderPath))) return true;
    return this.reconnect(window, missingPath, folderPath);
  }

  /** For a folder that was moved to another disk, where it can't be told from any other. False if its user doesn't say. */
  async reconnect(window: BrowserWindow | null, missingPath: string, folderPath: string): Promise<boolean> {
    const { projectService, translate } = this.#options;
    if (!window || (await projectService.hasProject(folderPath))) return true;
    const answer = await this.#ask(window, {
      message: translate('project:movedFolder.title', { name: path.basename(missingPath) }),
      detail: `${missingPath}\n→ ${folderPath}\n\n${translate('project:movedFolder.description')}`,
      answers: {
        moved: translate('project:movedFolder.moved'),
        other: translate('project:movedFolder.other'),
      },
    });
    if (answer === 'moved') await projectService.moveProject(missingPath, folderPath);
    // With a project of its own it is not asked about again.
    if (answer === 'other') await projectService.ensureProjectId(folderPath);
    return answer !== undefined;
  }

  /** For a project that the service has lost. Asked once, since it may know the project again after a restart. */
  async renew(projectId: number): Promise<void> {
    const { projectService, translate, windowManager, reloadWindow } = this.#options;
    const windows = windowsOfProject(projectId, this.#options);
    const [window] = windows;
    const folderPath = window && windowManager.getProjectPathForWindow(window);
    if (!folderPath || this.#unknownProjects.has(projectId)) return;
    this.#unknownProjects.add(projectId);
    const answer = await this.#ask(window, {
      message: translate('project:unknownProject.title', { name: path.basename(folderPath) }),
      detail: translate('project:unknownProject.description'),
      answers: { renew: translate('project:unknownProject.renew') },
    });
    if (answer === undefined) return;
    await projectService.renewProject(projectId, folderPath);
    for (const each of windows) reloadWindow(each);
  }

  /** Answers the key of the button; undefined if the user cancels. */
  async #ask<Answer extends string>(
    window: BrowserWindow,
    { message, detail, answers }: { message: string; detail: string; answers: Record<Answer, string> },
  ): Promise<Answer | undefined> {
    const { translate, dialogs = dialog } = this.#options;
    const keys = Object.keys(answers) as Answer[];
    const { response } = await dialogs.showMessageBox(window, {
      type: 'question',
      message,
      detail,
      buttons: [...keys.map((key) => answers[key]), translate('common:cancel')],
      cancelId: keys.length,
      noLink: true,
    });
    return keys[response];
  }
}
