import { causeChain } from './cause-chain';
import { getErrorCode } from './error-code';
import { toErrorMessage } from './error-message';

const TRANSIENT_NETWORK_PATTERNS = [
  // Chromium's network stack
  'ERR_NETWORK_CHANGED',
  'ERR_CONNECTION_RESET',
  'ERR_NETWORK_IO_SUSPENDED',
  'ERR_INTERNET_DISCONNECTED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_CONNECTION_REFUSED',
  'ERR_CONNECTION_TIMED_OUT',
  'ERR_ADDRESS_UNREACHABLE',
  // Node's sockets and fetch
  'ENOTFOUND',
  'ECONNREFUSED',
  'ECONNRESET',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'ECONNABORTED',
  'Connect Timeout Error',
  'other side closed',
  // Relayed by the backend from its own HTTP client
  'ConnectionRefused',
  'ConnectionClosed',
];

function describingTexts(value: unknown): string[] {
  if (!(value instanceof Error)) return [toErrorMessage(value)];
  return [value.message, value.name, getErrorCode(value) ?? ''];
}

/** Whether a failure, or any of its causes, is a passing network condition rather than a fault. */
export function isTransientNetworkError(value: unknown): boolean {
  return causeChain(value)
    .flatMap(describingTexts)
    .some((text) => TRANSIENT_NETWORK_PATTERNS.some((pattern) => text.includes(pattern)));
}
