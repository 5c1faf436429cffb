/*
 * Assembles the window's content from nested providers, the routed screen and the overlays above
 * it. The overlays take their state from stores, so a screen opens one by changing a store, not by
 * passing props: a file opened through the platform actions lands in the preview store, and the
 * overlay here draws it. They sit outside the escape-interrupt and skill-launch providers, so
 * nothing in them can rely on those two.
 */
import { lazy, Suspense, useEffect } from 'react';
import { EscapeInterruptProvider } from '../composer/escape-interrupt';
import { ActionRegistryProvider } from '../keyboard/action-registry-provider';
import { FocusProvider } from '../keyboard/focus-zones';
import { PlatformActionsProvider } from '../platform/platform-actions';
import { CodeThemeContext } from '../rich-content/code/use-highlighted-code';
import { useLocation } from '../routes/navigation';
import { SkillLaunchGateProvider } from '../sources/skill-launch-gate';
import { executeReset } from '../stores/app/account-actions';
import { useAnnouncement } from '../stores/app/announcement-store';
import { useAppStore } from '../stores/app/app-store';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { useThemeStore } from '../theme/theme-store';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { TooltipProvider } from '../ui/tooltip';
import { closePreview, usePreviewState } from './links/file-preview';
import { platformActions } from './links/platform-actions';
import { ResetAppDialog } from './reset-app-dialog';
import { RouteOutlet } from './screens/route-outlet';

/**
 * The code is fetched when the first announcement is rendered, so a window without one never loads
 * it. React's lazy wants a default export, hence the mapping from the named one.
 */
const AnnouncementModal = lazy(async () => ({
  default: (await import('./announcement-modal')).AnnouncementModal,
}));
/**
 * The first preview loads this, together with the viewers it imports.
 */
const FilePreviewOverlay = lazy(async () => ({
  default: (await import('./links/file-preview-overlay')).FilePreviewOverlay,
}));

function WindowOverlays() {
  const resetDialogOpen = useAppStore((state) => state.resetDialogOpen);
  const setResetDialogOpen = useAppStore((state) => state.setResetDialogOpen);
  const announcement = useAnnouncement('modal');
  // Null while nothing is previewed. A viewer that throws is caught by its own boundary, whose
  // reset closes the preview, so the screen behind stays usable. Keying by path gives another file
  // a fresh viewer, while the same file opened again keeps the mounted one.
  const preview = usePreviewState();
  // A shortcut or a notification can lead to another screen, which the preview would cover.
  useEffect(() => useLocation.subscribe(closePreview), []);
  // Neither Suspense has a fallback: an overlay stays invisible until its code has arrived, and
  // holds up nothing else.
  return (
    <>
      {resetDialogOpen && (
        <ResetAppDialog onConfirm={executeReset} onCancel={() => setResetDialogOpen(false)} />
      )}
      <Suspense>{announcement && <AnnouncementModal announcement={announcement} />}</Suspense>
      {preview && (
        <SectionErrorBoundary
          variant="overlay"
          retryLabel="Close"
          onReset={closePreview}
          onError={errorBoundaryReporter('file-preview')}
        >
          <Suspense>
            <FilePreviewOverlay key={preview.filePath} state={preview} onClose={closePreview} />
          </Suspense>
        </SectionErrorBoundary>
      )}
    </>
  );
}

/** The providers that every screen relies on, the routed screen, and the window-wide overlays. */
export function ReadyShell() {
  // Selects just this field, so other changes to the theme store do not render the whole shell
  // again.
  const codeTheme = useThemeStore((state) => state.codeTheme);
  return (
    <PlatformActionsProvider actions={platformActions}>
      <CodeThemeContext value={codeTheme}>
        <ActionRegistryProvider>
          <FocusProvider>
            <TooltipProvider delayDuration={0}>
              <div className="flex h-full flex-col">
                <EscapeInterruptProvider>
                  <SkillLaunchGateProvider>
                    <RouteOutlet />
                  </SkillLaunchGateProvider>
                </EscapeInterruptProvider>
              </div>
              <WindowOverlays />
            </TooltipProvider>
          </FocusProvider>
        </ActionRegistryProvider>
      </CodeThemeContext>
    </PlatformActionsProvider>
  );
}
