import { getMissingBackendFeatures, setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { checkBackendHealth } from './backend-health';

/** Keeps up with what the backend lacks, which decides which tools, pages and connections there are. */
export class BackendOffer {
  constructor(
    private readonly backendUrl: string,
    private readonly onChange: () => void,
  ) {}

  /** A backend that cannot be reached still offers what it did. */
  async refresh(): Promise<void> {
    const { reachable, missingFeatures } = await checkBackendHealth(this.backendUrl);
    if (reachable && setMissingBackendFeatures(missingFeatures)) this.onChange();
  }

  /** The user may come back from adding an upstream to its settings. A complete offer stays complete. */
  async refreshOnReturn(): Promise<void> {
    if (getMissingBackendFeatures().length > 0) await this.refresh();
  }
}
