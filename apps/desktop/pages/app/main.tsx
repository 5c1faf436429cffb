/*
 * Starts the renderer: telemetry and the cross-window bus come first, then React mounts the
 * application into the root element.
 */
import { createRoot } from 'react-dom/client';
import { DiffWorkerPoolProvider } from '../rich-content/diff/diff-worker-pool';
import { initRendererTelemetry } from '../telemetry/renderer-telemetry';
import { crossWindowBus } from '../theme/cross-window-bus';
import { AppRoot } from './app-root';
import { CloseRequests } from './close-requests';
import { RootCrashBoundary } from './root-crash-boundary';

initRendererTelemetry();
crossWindowBus.init();

const container = document.getElementById('root');
if (!container) throw new Error('Root element #root not found');
// CloseRequests lies outside the crash boundary, so it stays mounted when the application below it
// crashes.
createRoot(container).render(
  <CloseRequests>
    <RootCrashBoundary>
      <DiffWorkerPoolProvider>
        <AppRoot />
      </DiffWorkerPoolProvider>
    </RootCrashBoundary>
  </CloseRequests>,
);
