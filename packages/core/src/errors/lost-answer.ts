import { causeChain } from './cause-chain';
import { getErrorCode } from './error-code';

const BROKEN_CONNECTION_CODES = ['ECONNRESET', 'UND_ERR_SOCKET'];

/** The connection broke after it was made, so the other side may have carried the request out. */
export function isLostAnswer(error: unknown): boolean {
  return causeChain(error).some((link) => BROKEN_CONNECTION_CODES.includes(getErrorCode(link) ?? ''));
}
