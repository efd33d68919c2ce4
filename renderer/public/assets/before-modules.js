// Runs before the page is painted, so that a dark page never flashes white.
document.documentElement.classList.toggle('dark-mode', localStorage.getItem('dark-mode-enabled') === 'true');

// The schema library would try to compile code from text, which the page's security policy refuses and reports.
// It reads this when its first schema is made, which is earlier than any module could say so.
globalThis.__zod_globalConfig = { jitless: true };
