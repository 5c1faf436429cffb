type Code = number | null;
type State = (code: Code) => unknown;
interface Reader {
  previous: Code;
  /** Ends with what was read last. */
  events: [string, object][];
}
interface Strike {
  tokenize(this: Reader, effects: object, ok: State, nok: State): State;
}

const TILDE = 126;

/** The parser gives the end of a line, and a tab, a number below zero. */
const isBlank = (code: Code) => code === null || code < 0 || /\s/.test(String.fromCodePoint(code));

/**
 * Words are struck out by the tildes that touch them, as in "no more than ~~3%~~8%". Markdown would not read these: the
 * struck words end with a sign, right before a letter.
 */
export function withStruckWords(this: { data: () => object }): void {
  const settings: { micromarkExtensions?: { text?: Record<number, Strike[]> }[] } = this.data();
  for (const strike of settings.micromarkExtensions?.flatMap(({ text }) => text?.[TILDE] ?? []) ?? []) {
    const { tokenize } = strike;
    strike.tokenize = function (effects, ok, nok) {
      const { previous } = this;
      const read: State = (code) => {
        Object.assign(this.events.at(-1)?.[1] ?? {}, { _open: !isBlank(code), _close: !isBlank(previous) });
        return ok(code);
      };
      return tokenize.call(this, effects, read, nok);
    };
  }
}
