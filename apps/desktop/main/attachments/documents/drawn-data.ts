import { numberText } from './number-text';
import { attribute, decodeEntities, elements } from './xml-elements';

const textOf = (xml = '') => decodeEntities(xml.replace(/<[^>]*>/g, '')).trim();

/** The copy that a chart keeps of some cells, by their places. */
function cachedCells([cells = '']: string[]): Map<string, string> {
  const format = textOf(elements(cells, 'c:formatCode')[0]);
  // Of labels in groups, those of the groups follow.
  const points = elements(elements(cells, 'c:lvl')[0] ?? cells, 'c:pt');
  return new Map(
    points.map((point) => {
      const value = textOf(elements(point, 'c:v')[0]);
      const isNumber = format && Number.isFinite(Number(value));
      return [attribute(point, 'idx'), isNumber ? numberText(Number(value), format) : value];
    }),
  );
}

function chartText(chart: string): string {
  const series = elements(chart, 'c:ser').map((xml) => {
    const name = [...cachedCells(elements(xml, 'c:tx')).values()].join(' ');
    const labels = cachedCells(elements(xml, 'c:cat|c:xVal'));
    const values = [...cachedCells(elements(xml, 'c:val|c:yVal'))].map(([place, value]) =>
      [labels.get(place), value].filter(Boolean).join(': '),
    );
    return `- ${[name, values.join('; ')].filter(Boolean).join(': ')}`;
  });
  return [`Chart: ${textOf(elements(chart, 'c:title')[0])}`.trim(), ...series].join('\n');
}

function diagramText(data: string): string {
  const boxes = elements(data, 'dgm:t').map((box) => elements(box, 'a:p').map(textOf).join(' ').trim());
  return boxes.filter(Boolean).join('\n\n');
}

/** What a chart or a diagram says. Both lie in files of their own. Empty for any other file. */
export function drawnData(path: string, xml: string): string {
  if (/\/charts\/chart\d*\.xml$/.test(path)) return chartText(xml);
  return /\/diagrams\/data\d*\.xml$/.test(path) ? diagramText(xml) : '';
}
