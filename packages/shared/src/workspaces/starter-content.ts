import { seedStarterWorkflows } from '../skills/starter-workflows';

type Seeder = (workspaceRoot: string) => void;

let seedStarterAutomations: Seeder | undefined;

/** Automations build on workspaces, so start-up hands their seeding in before any workspace is opened. */
export function setStarterAutomationSeeder(seeder: Seeder | undefined): void {
  seedStarterAutomations = seeder;
}

/** Gives the workspace the starter workflows and automations it has not had yet. */
export function seedStarterContent(workspaceRoot: string): void {
  seedStarterWorkflows(workspaceRoot);
  seedStarterAutomations?.(workspaceRoot);
}
