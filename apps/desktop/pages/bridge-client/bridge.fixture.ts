import type { PageBridge } from '@ostral/contract/bridge/page-bridge';
import { onTestFinished } from 'vitest';

/** Installs a bridge with just these members, until the running test ends. */
export function installBridge(members: Partial<PageBridge>): void {
  Object.defineProperty(window, 'ostral', { value: members, configurable: true });
  onTestFinished(() => void Reflect.deleteProperty(window, 'ostral'));
}
