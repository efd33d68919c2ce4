/** What the agent has done in a page. */
export interface Step {
  /** The name of the element that it has used. */
  readonly name: string;
  /** The name, and what tells the element apart from others. */
  readonly label: string;
  /** It has only gone to another page, which may be one of any site. */
  readonly isLink?: boolean;
  /** It has only typed this. */
  readonly text?: string;
}
