/** Loaded before the application: it then behaves as on macOS, wherever it runs. */
Object.defineProperty(process, 'platform', { value: 'darwin' });
process.setFdLimit ??= () => {};
