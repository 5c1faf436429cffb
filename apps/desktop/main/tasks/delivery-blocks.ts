import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import type { PreparedTaskDelivery } from '@ostral/core/tasks/prepared-delivery';

/** The context that the backend rendered for a message, each block cut to the limit of its kind. */
export function toContextBlocks({ delivery }: PreparedTaskDelivery): OstralContextBlock[] {
  return delivery.contextBlocks.map(({ kind, content, scope }) =>
    createOstralContextBlock(kind, content, { scope }),
  );
}
