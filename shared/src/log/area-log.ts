type Print = (...what: unknown[]) => void;

/** Writes lines such as "[PROJECT] …", for developers. */
export interface AreaLog {
  info: Print;
  warn: Print;
  error: Print;
}

/**
 * The log of one area of the application, the same in every process. What the main process and its pages write is
 * in `main.log`. Where a deployment collects errors, it also gets those written here.
 */
export function areaLog(area: string): AreaLog {
  const tagged = ([first, ...others]: unknown[]) =>
    typeof first === 'string' ? [`[${area}] ${first}`, ...others] : [`[${area}]`, first, ...others];
  return {
    info: (...what) => console.log(...tagged(what)),
    warn: (...what) => console.warn(...tagged(what)),
    error: (...what) => console.error(...tagged(what)),
  };
}
