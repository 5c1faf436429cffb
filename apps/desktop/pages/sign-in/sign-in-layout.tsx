/*
 * Lays out the sign-in page inside the onboarding frame, with the legal links in the footer. It
 * keeps no state: the caller passes the error, the sign-in callback and two optional slots, and
 * decides through them which view is shown. InlineButton is exported so that text placed in a slot
 * can carry the same kind of link.
 */
import type { LegalPage } from '@ostral/contract/rpc/legal';
import type { ReactNode } from 'react';
import { rpc } from '../bridge-client/requests';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding/onboarding-frame';
import { toastFailure } from '../ui/toast-failure';
import { WorkflowPreviewStrip } from './workflow-preview-strip';

/**
 * A real button that looks like a link, since it runs an action and has no address to go to.
 * type="button" keeps it from submitting a surrounding form.
 */
export function InlineButton({ onClick, children }: { onClick: () => void; children: string }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="focus-ring rounded-xs underline underline-offset-2 hover:text-foreground"
    >
      {children}
    </button>
  );
}

/**
 * Not awaited by the click handlers, so the rejection has to be caught here, where it becomes a
 * toast.
 */
function openLegalPage(page: LegalPage): void {
  rpc('legal.open', { page }).catch((error: unknown) => toastFailure('Could not open the page', error));
}

interface SignInLayoutProps {
  errorMessage: string | null;
  onSignIn: () => void;
  /**
   * Shown with or without a replacement, and placed above the button or whatever replaces it.
   */
  notice?: ReactNode;
  /** Takes the place of the introduction, the error and the button. */
  replacement?: ReactNode;
}

/**
 * The replacement is tested for truthiness, so a caller can pass the result of `condition &&
 * element`: false brings back the introduction and the button.
 */
export function SignInLayout({ errorMessage, onSignIn, notice, replacement }: SignInLayoutProps) {
  const footer = (
    <>
      By continuing, you agree to Ostral's{' '}
      <InlineButton onClick={() => openLegalPage('privacy')}>Privacy Policy</InlineButton> and{' '}
      <InlineButton onClick={() => openLegalPage('terms')}>Terms of Service</InlineButton>
    </>
  );
  return (
    <OnboardingFrame footer={footer} className="gap-8">
      {!replacement && (
        <>
          <OnboardingHeading title="Hello Ostral" className="text-balance text-center">
            Ostral is an agent that lives on your computer and knows how to use your apps to get work done.
          </OnboardingHeading>
          <WorkflowPreviewStrip />
        </>
      )}
      {notice}
      {replacement || (
        <div className="grid gap-3">
          {errorMessage && (
            <p role="alert" className="text-center text-destructive-text">
              {errorMessage}
            </p>
          )}
          <OnboardingButton onClick={onSignIn}>Sign in with browser</OnboardingButton>
        </div>
      )}
    </OnboardingFrame>
  );
}
