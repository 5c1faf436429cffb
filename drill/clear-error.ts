/** What a library says to a programmer. */
const TECHNICAL = /fetch failed|Unexpected token|not valid JSON|undefined|\[object|ECONN|invalid_type/;
const SAYS_NOTHING = /^\W*$|^(an? )?(unexpected |unknown )?error( occurred)?\W*$/i;

/** Answers the message's first line in quotes, for the ledger. */
export function requireClear(message = ''): string {
  if (TECHNICAL.test(message) || SAYS_NOTHING.test(message)) throw new Error(`No clear error: "${message}"`);
  return `"${message.split('\n')[0]}"`;
}
