import { getMissingBackendFeatures, setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { checkBackendHealth } from './backend-health';

const RETRY_MS = 30_000;

/** Keeps up with what the backend lacks, which decides which tools, pages and connections there are. */
export class BackendOffer {
  constructor(
    private readonly backendUrl: string,
    private readonly onChange: () => void,
  ) {}

  /** Asks until the backend has answered once. */
  async start(): Promise<void> {
    if (!(await this.refresh())) setTimeout(() => void this.start(), RETRY_MS).unref();
  }

  /** The user may come back from adding an upstream to its settings. A complete offer stays complete. */
  async refreshOnReturn(): Promise<void> {
    if (getMissingBackendFeatures().length > 0) await this.refresh();
  }

  /** A backend that does not answer still offers what it did. Tells whether it answered. */
  private async refresh(): Promise<boolean> {
    const { missingFeatures } = await checkBackendHealth(this.backendUrl);
    if (missingFeatures && setMissingBackendFeatures(missingFeatures)) this.onChange();
    return missingFeatures !== undefined;
  }
}
