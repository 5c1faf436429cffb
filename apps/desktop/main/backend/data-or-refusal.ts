import type { BackendEnvelope } from '@ostral/core/account/backend-envelope';
import { RETRY, Refusal } from '../ipc/refusal';

/** The data of a reply. A refusal goes on to the page in the backend's own words. */
export function dataOrRefusal<Data>(reply: BackendEnvelope<Data>): Data {
  if (reply.ok) return reply.data;
  throw new Refusal('internal', reply.error.message, RETRY);
}
