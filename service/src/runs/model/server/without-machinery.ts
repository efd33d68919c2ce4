const THOUGHTS = /^\s*<think>[\s\S]*?(?:<\/think>|$)/;
const CALLS = /<tool_call>\s*[{<][\s\S]*?(?:<\/tool_call>|$)/g;
/** Those around calls, and those around results, which models copy. */
const MARKS = /<\/?(?:think|tool_call|tool_response|material-\w+)\b[^>]*(?:>|$)/g;
/** The last letters may become one of these. */
const BEGUN = /<(?:\/?[\w-]*|tool_call>\s*)$/;

/** An answer without what its server should have told apart from it. What has gone once stays so while the answer grows. */
export function withoutMachinery(text: string, isWhole: boolean): string {
  const said = text.replace(THOUGHTS, '').replace(CALLS, '');
  return (isWhole ? said : said.replace(BEGUN, '')).replace(MARKS, '').trimStart();
}
