import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { startFloatingSpriteCoordinator } from '../../floating-sprite/floating-sprite-coordinator';
import { FloatingSpriteWindowImpl } from '../../floating-sprite/window/floating-sprite-window';
import type { HeartbeatService } from '../../heartbeat/heartbeat-service';
import type { CoreServices } from './core';

/** With the tasks gate off at start-up there is no sprite, and so none of its requests either. */
export function createFloatingSpriteServices(
  services: CoreServices & { heartbeatService: HeartbeatService },
) {
  if (!getTasksAlphaEnabled()) return { floatingSprite: undefined };
  const floatingSprite = new FloatingSpriteWindowImpl(services.host);
  const stop = startFloatingSpriteCoordinator({ ...services, floatingSprite });
  services.lifecycle.add({ name: 'the floating sprite', stop });
  return { floatingSprite };
}
