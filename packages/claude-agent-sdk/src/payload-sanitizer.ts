import {
  type FindingCaps,
  MalformedUtf16Findings,
  type PayloadScan,
  type RepairStatistics,
} from './malformed-utf16-findings';
import { isPlainRecord, mapItems, mapValues } from './plain-data';

const DEFAULT_COMPONENT = 'anthropic-payload-sanitizer';

interface SanitizeOptions extends FindingCaps {
  /** Names the caller in results and errors. */
  component?: string;
}

interface Sanitized<T> {
  value: T;
  stats: RepairStatistics;
}

export class AnthropicPayloadSerializationError extends Error {
  override readonly name = 'AnthropicPayloadSerializationError';

  constructor(
    readonly component: string,
    cause?: unknown,
  ) {
    super(`${component} could not be materialized as JSON before Anthropic request sanitization`, { cause });
  }
}

export class AnthropicPayloadIdentifierError extends Error {
  override readonly name = 'AnthropicPayloadIdentifierError';

  constructor(
    readonly component: string,
    readonly scan: PayloadScan,
  ) {
    super(
      `${component} contains malformed UTF-16 in an object-key identifier position${scan.firstPath ? ` at ${scan.firstPath}` : ''}`,
    );
  }
}

// Paths count entries instead of naming keys, so that they never quote the payload.
function repair(value: unknown, path: string, findings: MalformedUtf16Findings): unknown {
  if (typeof value === 'string') return findings.inspect(value, path) ? value.toWellFormed() : value;
  if (Array.isArray(value))
    return mapItems(value, (item, index) => repair(item, `${path}[${index}]`, findings));
  if (isPlainRecord(value))
    return mapValues(value, (entry, _key, index) => repair(entry, `${path}.{${index}}`, findings));
  return value;
}

function scan(root: unknown, label: string, scope: 'all' | 'keys'): PayloadScan {
  const findings = new MalformedUtf16Findings(label);
  const visit = (value: unknown, path: string): void => {
    if (typeof value === 'string' && scope === 'all') findings.inspect(value, path);
    else if (Array.isArray(value)) {
      for (const [index, item] of value.entries()) visit(item, `${path}[${index}]`);
    } else if (isPlainRecord(value)) {
      Object.entries(value).forEach(([key, entry], index) => {
        findings.inspect(key, `${path}.{${index}}<key>`);
        visit(entry, `${path}.{${index}}`);
      });
    }
  };
  visit(root, '$');
  return findings.toScan();
}

export function scanAnthropicPayload(value: unknown, label: string): PayloadScan {
  return scan(value, label, 'all');
}

export function scanAnthropicPayloadObjectKeys(value: unknown, label: string): PayloadScan {
  return scan(value, label, 'keys');
}

/**
 * Replaces each lone surrogate half in string values by U+FFFD. Keys, functions and class instances are left alone,
 * and clean branches keep their identity.
 */
export function sanitizeAnthropicPayload<T>(value: T, options: SanitizeOptions = {}): Sanitized<T> {
  const findings = new MalformedUtf16Findings(options.component ?? DEFAULT_COMPONENT, options);
  // A repair swaps strings for strings, so the shape is kept.
  return { value: repair(value, '$', findings) as T, stats: findings.toRepairStatistics() };
}

/** For bodies sent straight to the Messages API: copies through JSON, refuses malformed keys, then repairs. */
export function sanitizeAnthropicJsonPayload<T>(value: T, options: SanitizeOptions = {}): Sanitized<T> {
  const component = options.component ?? DEFAULT_COMPONENT;
  let document: T;
  try {
    // A value without a JSON form is written as undefined, which the parser refuses too.
    document = JSON.parse(JSON.stringify(value));
  } catch (cause) {
    throw new AnthropicPayloadSerializationError(component, cause);
  }
  const keys = scanAnthropicPayloadObjectKeys(document, `${component}.keys`);
  if (!keys.ok) throw new AnthropicPayloadIdentifierError(component, keys);
  return sanitizeAnthropicPayload(document, options);
}
