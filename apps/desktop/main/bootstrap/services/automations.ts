/*
 * Creates the automation service and ties it to the session manager in both directions: the
 * service gets the manager in its constructor, and the manager, which was built earlier, gets the
 * service through connect. The lifecycle starts and stops it, and asks it about active runs to
 * tell whether it is busy.
 */
import { seedStarterAutomations } from '@ostral/shared/automations/starter-automations';
import { setStarterAutomationSeeder } from '@ostral/shared/workspaces/starter-content';
import { AutomationService } from '../../automations/automation-service';
import { broadcast } from '../../ipc/broadcast';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

export function createAutomationServices({
  lifecycle,
  sessionManager,
  sessionJanitor,
  broadcastInvalidation,
}: CoreServices & SessionGroup) {
  setStarterAutomationSeeder(seedStarterAutomations);
  const automationService = new AutomationService({
    sessionManager,
    sessionJanitor,
    broadcastInvalidation,
    broadcastEnabledChange: (change) => broadcast('AUTOMATION_ENABLED_CHANGED', change),
  });
  sessionManager.connect({ automationService });
  lifecycle.add({
    name: 'automations',
    start: () => automationService.start(),
    stop: () => automationService.stop(),
    isBusy: () => automationService.hasActiveRuns(),
  });
  return { automationService };
}
