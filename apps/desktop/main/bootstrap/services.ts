/*
 * Assembles the services as one object, group by group, in a fixed order. Each create function
 * receives the object built so far and returns its own members, which are merged in for the next
 * one. A group that needs another must therefore come after it: integrations take the
 * notifications of the desktop group, so desktop is added first.
 */
import type { Launch } from './launch';
import { createAccountServices } from './services/account';
import { createActionCardServices } from './services/action-cards';
import { createAutomationServices } from './services/automations';
import { createBrowserServices } from './services/browser';
import { createCoreServices } from './services/core';
import { createDesktopServices } from './services/desktop';
import { createFileServices } from './services/files';
import { createFloatingSpriteServices } from './services/floating-sprite';
import { createHeartbeatServices } from './services/heartbeat';
import { createIntegrationServices } from './services/integrations';
import { createLocalMcpServices } from './services/local-mcp';
import { createSessionGroup } from './services/sessions';
import { createTaskServices } from './services/tasks';
import { createWorkspaceNews } from './services/workspace-news';

/**
 * Derived from the chain below, so a new `.add` extends this type without a separate edit.
 */
export type Services = ReturnType<typeof createServices>;

/** Lets each group of services see everything that was built before it. */
function building<Built extends object>(built: Built) {
  return {
    built,
    // Merges into a new object: {a} and a group {b} give {a, b}, while the function that made {b}
    // still holds {a}. An earlier group thus cannot see later services through its argument, and a
    // repeated key takes the later value.
    add: <Group extends object>(create: (built: Built) => Group) => building({ ...built, ...create(built) }),
  };
}

/** Every service, built once and alive until quit. Long-running ones start in this order too. */
export function createServices(launch: Launch) {
  return building(createCoreServices(launch))
    .add(createSessionGroup)
    .add(createAutomationServices)
    .add(createLocalMcpServices)
    .add(createTaskServices)
    .add(createDesktopServices)
    .add(createIntegrationServices)
    .add(createHeartbeatServices)
    .add(createFloatingSpriteServices)
    .add(createActionCardServices)
    .add(createWorkspaceNews)
    .add(createFileServices)
    .add(createBrowserServices)
    .add(createAccountServices).built;
}
