import type { IpcResponse } from '@ostral/contract/envelope';

/** What a handler answered. A failure is thrown. */
export function dataOf<Data>(response: IpcResponse<Data>): Data {
  if (!response.ok) throw new Error(response.error.message);
  return response.data;
}
