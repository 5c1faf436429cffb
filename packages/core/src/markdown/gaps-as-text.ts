import type { Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

type State = (code: number | null) => unknown;
interface Effects {
  enter(type: string): void;
  consume(code: number | null): void;
  exit(type: string): void;
}

const UNDERSCORE = 95;

/**
 * Only a single underscore marks words. Several are a line to write on, as in "2/3 = ___/12", or belong to a name, as in
 * "__init__": whoever wants bold words takes asterisks.
 */
const gap = {
  name: 'gap',
  tokenize: (effects: Effects, ok: State, nok: State): State => {
    const goOn: State = (code) => {
      if (code !== UNDERSCORE) {
        effects.exit('data');
        return ok(code);
      }
      effects.consume(code);
      return goOn;
    };
    const second: State = (code) => (code === UNDERSCORE ? goOn(code) : nok(code));
    return (code) => {
      effects.enter('data');
      effects.consume(code);
      return second;
    };
  },
};

function showGaps(parent: Parent, source: string): void {
  const children = parent.children.map((node): RootContent => {
    if ('children' in node) showGaps(node, source);
    const { position, type } = node;
    const value = source.slice(position?.start.offset, position?.end.offset);
    return type === 'thematicBreak' && value.startsWith('_')
      ? { type: 'paragraph', children: [{ type: 'text', value }], position }
      : node;
  });
  parent.children = joinLines(children);
}

export function withGapsAsText(this: { data: () => object }) {
  const settings: { micromarkExtensions?: object[] } = this.data();
  settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), { text: { [UNDERSCORE]: gap } }];
  // A line of its own would be a rule, as above "Signature".
  return (tree: Parent, file: { toString(): string }) => showGaps(tree, String(file));
}
