/** The subfolders of every session folder. */
export const SESSION_FILE_REF_PREFIXES = [
  'attachments',
  'data',
  'downloads',
  'long_responses',
  'plans',
] as const;

export type SessionFileRefPrefix = (typeof SESSION_FILE_REF_PREFIXES)[number];

/** Names a file relative to its session's folder, such as "downloads/report.pdf". */
export type SessionFileRef = `${SessionFileRefPrefix}/${string}`;

export type ParsedSessionFileRef =
  | { ok: true; ref: SessionFileRef; prefix: SessionFileRefPrefix; segments: string[] }
  | { ok: false; error: 'invalid_ref' };

function isPlainSegment(segment: string): boolean {
  return segment !== '' && segment !== '.' && segment !== '..' && !segment.includes('\\');
}

/** Demanding a known first segment also rules out absolute paths, home paths, drive letters and URLs. */
export function parseSessionFileRef(value: string): ParsedSessionFileRef {
  const [first, ...segments] = value.trim().split('/');
  const prefix = SESSION_FILE_REF_PREFIXES.find((known) => known === first);
  if (!prefix || segments.length === 0 || !segments.every(isPlainSegment))
    return { ok: false, error: 'invalid_ref' };
  return { ok: true, ref: `${prefix}/${segments.join('/')}`, prefix, segments };
}

export function isSessionFileRef(value: string): boolean {
  return parseSessionFileRef(value).ok;
}
