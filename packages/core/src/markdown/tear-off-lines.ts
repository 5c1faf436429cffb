import type { Node } from 'mdast';

type Code = number | null;
type State = (code: Code) => unknown;
interface Effects {
  enter(type: string, fields?: object): void;
  exit(type: string): void;
  consume(code: Code): void;
}
interface Reader {
  now(): { offset: number };
}
interface Processor {
  parser?: (text: string, file: never) => Node;
  data: () => object;
}

const TILDE = 126;
/** No fence has ten, and words that end with "~" name no language. */
const TEAR_OFF_LINE = /~{10}|(~{3,})(?!~)(?:.*~[ \t]*$|(?![\s\S]*^[ \t>]*\1~*[ \t]*$))/my;

/** The parser gives the end of a line a number below that of a tab. */
const isLineEnd = (code: Code) => code === null || code < -2;

/**
 * "~~~~~~~~ cut here ~~~~~~~~" is a line to cut along, and begins code only where another such line ends that. Markdown would
 * take all that stands below it for code.
 */
export function withTearOffLines(this: Processor): void {
  const { parser } = this;
  let text = '';
  if (parser)
    this.parser = (source, file) => {
      text = source;
      return parser(source, file);
    };

  function tokenize(this: Reader, effects: Effects, ok: State, nok: State): State {
    TEAR_OFF_LINE.lastIndex = this.now().offset;
    if (!TEAR_OFF_LINE.test(text)) return nok;
    const goOn: State = (code) => {
      if (isLineEnd(code)) {
        effects.exit('chunkContent');
        effects.exit('content');
        return ok(code);
      }
      effects.consume(code);
      return goOn;
    };
    return (code) => {
      effects.enter('content');
      effects.enter('chunkContent', { contentType: 'content' });
      return goOn(code);
    };
  }
  const settings: { micromarkExtensions?: object[] } = this.data();
  const lines = { flow: { [TILDE]: { tokenize } } };
  settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), lines];
}
