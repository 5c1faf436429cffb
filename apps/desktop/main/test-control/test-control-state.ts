import type {
  CapturedAnalyticsEvent,
  E2EScenario,
  InstalledFixture,
  ScenarioKind,
} from '@ostral/contract/rpc/test-control';
import type { UiEvent } from '@ostral/contract/ui-event';

/** What an end-to-end test has arranged. Inert unless the process has the test secret. */
export class TestControlState {
  activeScenario: E2EScenario | null = null;
  private installedFixtures: InstalledFixture[] = [];
  /** What the next open-file dialog answers. */
  nextOpenFileDialogPaths: string[] | null = null;
  analyticsEvents: CapturedAnalyticsEvent[] = [];

  constructor(private readonly env: NodeJS.ProcessEnv = process.env) {}

  get mode(): 'disabled' | 'packaged' | 'dev' {
    const { E2E_TEST_SECRET, NODE_ENV, OSTRAL_APP_IS_PACKAGED, OSTRAL_ENABLE_PACKAGED_E2E } = this.env;
    if (!E2E_TEST_SECRET) return 'disabled';
    // A packaged build is a production one, whether or not its environment says so.
    if (OSTRAL_APP_IS_PACKAGED === '1') return OSTRAL_ENABLE_PACKAGED_E2E === '1' ? 'packaged' : 'disabled';
    return NODE_ENV === 'production' ? 'disabled' : 'dev';
  }

  get enabled(): boolean {
    return this.mode !== 'disabled';
  }

  /** Answers once, while that scenario is the active one. */
  consumeScenario(kind: ScenarioKind): { runId: string } | null {
    const scenario = this.activeScenario;
    if (!this.enabled || scenario?.kind !== kind || scenario.consumeCount > 0) return null;
    scenario.consumeCount++;
    return scenario;
  }

  registerInstalledFixture(fixture: InstalledFixture): void {
    const known = this.installedFixtures.some(
      ({ runId, workspaceRootPath, sessionId }) =>
        runId === fixture.runId &&
        workspaceRootPath === fixture.workspaceRootPath &&
        sessionId === fixture.sessionId,
    );
    if (!known) this.installedFixtures.push(fixture);
  }

  /** Those of one run, or else all, in install order. */
  takeInstalledFixtures(runId?: string): InstalledFixture[] {
    const taken = this.installedFixtures.filter((fixture) => fixture.runId === (runId ?? fixture.runId));
    this.installedFixtures = this.installedFixtures.filter((fixture) => !taken.includes(fixture));
    return taken;
  }

  takeOpenFileDialogPaths(): string[] | null {
    const paths = this.nextOpenFileDialogPaths;
    this.nextOpenFileDialogPaths = null;
    return paths;
  }

  captureAnalyticsEvent(event: UiEvent): void {
    if (this.enabled) this.analyticsEvents.push({ ...event, timestamp: Date.now() });
  }

  snapshot() {
    const { enabled, mode, activeScenario, installedFixtures } = this;
    return structuredClone({ enabled, mode, activeScenario, installedFixtures });
  }
}
