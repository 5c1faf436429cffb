import { drawGraph } from './draw/graph';
import { drawRecords } from './draw/records';
import { drawSequence } from './draw/sequence';
import { parseDiagram } from './parse';
import { type MermaidRenderOptions, svgDocument } from './svg/document';

/** The diagram as SVG text that is safe to put into a page as markup. Throws for text that it cannot draw. */
export function renderMermaidSvg(code: string, options: MermaidRenderOptions): string {
  const diagram = parseDiagram(code);
  switch (diagram.kind) {
    case 'graph':
      return svgDocument(drawGraph(diagram), options);
    case 'sequence':
      return svgDocument(drawSequence(diagram), options);
    case 'records':
      return svgDocument(drawRecords(diagram), options);
  }
}
