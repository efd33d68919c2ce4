export interface ProjectEvents {
  /** The user chose this folder from the application's menu, for the window that receives the event. */
  openProject: [folderPath: string];
}
