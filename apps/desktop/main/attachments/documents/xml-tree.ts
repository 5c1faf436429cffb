import { decodeEntities } from './xml-elements';

export interface XmlElement {
  name: string;
  attributes: Record<string, string | undefined>;
  children: (XmlElement | string)[];
}

/** A file may choose its prefixes, and has other addresses behind them in the strict form of the format. */
const USUAL_PREFIXES: [address: RegExp, prefix: string][] = [
  [/\/wordprocessingml\/(?:2006\/)?main$/, 'w'],
  [/\/officeDocument\/(?:2006\/)?relationships$/, 'r'],
  [/\/officeDocument\/(?:2006\/)?math$/, 'm'],
  [/\/wordprocessingDrawing$/, 'wp'],
  [/\/word\/2010\/wordml$/, 'w14'],
  [/\/markup-compatibility\/2006$/, 'mc'],
  [/^urn:schemas-microsoft-com:vml$/, 'v'],
];

const DECLARATION = /\sxmlns(?::([^\s=]+))?\s*=\s*["']([^"']*)/g;
const TOKEN =
  /<!--.*?-->|<[?!](?!\[CDATA\[)[^>]*>|<!\[CDATA\[(.*?)\]\]>|<\/([^\s>]+)\s*>|<([^\s/>]+)((?:[^>"']|"[^"]*"|'[^']*')*)>|([^<]+)/gs;
const ATTRIBUTE = /([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** The root of a file, with the usual prefixes in all names. One that breaks off throws. */
export function parseXml(xml: string): XmlElement {
  const top: XmlElement = { name: '', attributes: {}, children: [] };
  const open = [top];
  const prefixes = new Map<string, string>();
  for (const [, prefix = '', address = ''] of xml.matchAll(DECLARATION)) {
    const usual = USUAL_PREFIXES.find(([pattern]) => pattern.test(address))?.[1];
    if (usual) prefixes.set(prefix, usual);
  }
  /** There are few names, and millions of elements. */
  const names = new Map<string, string>();
  function usualName(name: string): string {
    const known = names.get(name);
    if (known) return known;
    const [local = '', prefix = ''] = name.split(':').reverse();
    const usual = [prefixes.get(prefix) ?? prefix, local].filter(Boolean).join(':');
    names.set(name, usual);
    return usual;
  }
  function readAttributes(text: string): XmlElement['attributes'] {
    const attributes: XmlElement['attributes'] = {};
    for (const [, key = '', value, other = ''] of text.matchAll(ATTRIBUTE)) {
      attributes[key.includes(':') ? usualName(key) : key] = decodeEntities(value ?? other);
    }
    return attributes;
  }

  for (const [, data, closed, name, inner = '', text] of xml.matchAll(TOKEN)) {
    const parent = open.at(-1) ?? top;
    if (name) {
      const element = {
        name: usualName(name),
        attributes: inner.length > 1 ? readAttributes(inner) : {},
        children: [],
      };
      parent.children.push(element);
      if (!inner.endsWith('/')) open.push(element);
    } else if (closed) {
      if (open.length === 1 || usualName(closed) !== parent.name) throw new Error('The XML is damaged');
      open.pop();
    } else if (data ?? text) {
      parent.children.push(data ?? decodeEntities(text ?? ''));
    }
  }
  const [root] = childElements(top);
  if (!root || open.length > 1) throw new Error('The XML breaks off');
  return root;
}

export const childElements = (element: XmlElement | undefined): XmlElement[] =>
  element?.children.filter((child) => typeof child !== 'string') ?? [];

/** The first element on this way down. */
export function find(element: XmlElement | undefined, ...path: string[]): XmlElement | undefined {
  return path.reduce(
    (parent, name) =>
      parent?.children.find((child): child is XmlElement => typeof child !== 'string' && child.name === name),
    element,
  );
}

/** The elements of this name, also within others, but none within another of them. */
export function findAll(element: XmlElement | undefined, name: string): XmlElement[] {
  return childElements(element).flatMap((child) => (child.name === name ? child : findAll(child, name)));
}

export const valueAt = (element: XmlElement | undefined, ...path: string[]) =>
  find(element, ...path)?.attributes['w:val'];

/** Whether a property is there, and not switched off. */
export function isOn(property: XmlElement | undefined): boolean {
  const { 'w:val': value, 'w14:val': newer } = property?.attributes ?? {};
  return property !== undefined && !/^(?:0|false|off|none)$/.test(value ?? newer ?? '');
}
