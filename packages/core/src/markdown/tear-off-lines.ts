type Code = number | null;
type State = (code: Code) => unknown;
interface Effects {
  enter(type: string, fields?: object): void;
  exit(type: string): void;
  consume(code: Code): void;
}

const TILDE = 126;
/** With fewer, it is one only if it also ends with them. */
const LONGEST_FENCE = 4;

/** The parser gives the end of a line a number below that of a tab. */
const isLineEnd = (code: Code) => code === null || code < -2;
const isBlank = (code: Code) => code === null || code < 0 || code === 32;

const TEAR_OFF_LINE = {
  tokenize(effects: Effects, ok: State, nok: State): State {
    let tildes = 0;
    let last: Code = null;
    const readWords: State = (code) => {
      if (isLineEnd(code)) {
        if (tildes <= LONGEST_FENCE && last !== TILDE) return nok(code);
        effects.exit('chunkContent');
        effects.exit('content');
        return ok(code);
      }
      if (!isBlank(code)) last = code;
      effects.consume(code);
      return readWords;
    };
    const readTildes: State = (code) => {
      if (code !== TILDE) return tildes < 3 ? nok(code) : readWords(code);
      tildes++;
      effects.consume(code);
      return readTildes;
    };
    return (code) => {
      effects.enter('content');
      effects.enter('chunkContent', { contentType: 'content' });
      return readTildes(code);
    };
  },
};

/** "~~~~~~~~ cut here ~~~~~~~~" is a line to cut along. Markdown would take all that stands below it for code. */
export function withTearOffLines(this: { data: () => object }): void {
  const settings: { micromarkExtensions?: object[] } = this.data();
  const lines = { flow: { [TILDE]: TEAR_OFF_LINE } };
  settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), lines];
}
