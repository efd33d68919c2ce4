/** Writes down what people would like to find again but can do without, such as a width. */
export function keepLocally(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch (error) {
    console.warn('[STORAGE] 저장 실패', key, error);
  }
}
