/** What keeps a command from its work and lies outside the project; the message says what to do about it. */
export class Obstacle extends Error {}
