import { trimmedText } from '../text/trimmed-text';
import { isRecord } from './is-record';

// A tool's answer or a stored row is whatever its writer chose, so each field is read for what it turns out to be.

export function optionalString(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function optionalNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

export function firstNonBlankString(...values: unknown[]): string | undefined {
  return values.map(trimmedText).find(Boolean);
}

export function textOf(value: unknown): string {
  return optionalString(value) ?? '';
}

export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function recordsOf(value: unknown): Record<string, unknown>[] {
  return listOf(value).filter(isRecord);
}
