import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('STORAGE');

/** Writes down what people would like to find again but can do without, such as a width. */
export function keepLocally(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch (error) {
    log.warn('저장 실패', key, error);
  }
}

/** Null when there is nothing, or when it cannot be read. */
export function readLocally(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}
