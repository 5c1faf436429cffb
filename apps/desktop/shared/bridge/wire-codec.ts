// JSON for a transport that carries only text, extended so that values arrive as a structured clone
// would deliver them. What JSON lacks travels as { [TAG]: kind, value }.
const TAG = '$wire';
const BASE64_BLOCK = 0x3000;

export function encodeWire(value: unknown): string {
  return JSON.stringify(pack(value));
}

export function decodeWire(text: string): unknown {
  return unpack(JSON.parse(text));
}

function tagged(kind: string, value?: unknown) {
  return { [TAG]: kind, value };
}

function pack(value: unknown): unknown {
  if (value === undefined) return tagged('undefined');
  if (typeof value === 'number' && !Number.isFinite(value)) return tagged('number', String(value));
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return Array.from(value, pack);
  if (value instanceof Uint8Array) return tagged('bytes', toBase64(value));
  if (value instanceof ArrayBuffer) return tagged('buffer', toBase64(new Uint8Array(value)));
  if (value instanceof Date) return tagged('date', String(value.getTime()));
  if (value instanceof Error) return tagged('error', value.message);
  const record = mapValues(value, pack);
  return TAG in record ? tagged('record', record) : record;
}

function unpack(packed: unknown): unknown {
  if (typeof packed !== 'object' || packed === null) return packed;
  if (Array.isArray(packed)) return packed.map(unpack);
  if (!(TAG in packed)) return mapValues(packed, unpack);
  const value = 'value' in packed ? packed.value : undefined;
  switch (packed[TAG]) {
    case 'number':
      return Number(value);
    case 'bytes':
      return fromBase64(String(value));
    case 'buffer':
      return fromBase64(String(value)).buffer;
    case 'date':
      return new Date(Number(value));
    case 'error':
      return new Error(String(value));
    case 'record':
      return mapValues(Object(value), unpack);
    default:
      return undefined;
  }
}

// Every field of a long transcript passes through here, so nothing is allocated for one. The spread makes each
// key an own property, which keeps the assignment harmless for a key "__proto__".
function mapValues(record: object, map: (value: unknown) => unknown): Record<string, unknown> {
  const mapped: Record<string, unknown> = { ...record };
  for (const key of Object.keys(mapped)) mapped[key] = map(mapped[key]);
  return mapped;
}

// In blocks, because a call takes only so many arguments, and many times as long for twice as many. A multiple of three needs
// no padding.
export function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += BASE64_BLOCK) {
    text += btoa(Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + BASE64_BLOCK)));
  }
  return text;
}

function fromBase64(text: string): Uint8Array {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}
