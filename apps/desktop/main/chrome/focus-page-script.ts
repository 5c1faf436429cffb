export const BINDING_NAME = '__ostralOpenInBackground';

/** Runs in every page of the managed browser. It takes over only https addresses: others keep Chrome's own behaviour. */
export const INJECTED_SCRIPT = `(() => {
  if (window.__ostralFocusSuppressorInstalled) return;
  Object.defineProperty(window, '__ostralFocusSuppressorInstalled', { value: true });

  const openInBackground = (address, target) => {
    if (!address || (target !== '_blank' && target !== '_new')) return false;
    // Chrome blocks what a page opens without the user or the agent.
    if (!navigator.userActivation.isActive) return false;
    try {
      const url = new URL(address, document.baseURI);
      if (url.protocol !== 'https:') return false;
      window.${BINDING_NAME}(url.href);
      return true;
    } catch {
      return false;
    }
  };

  document.addEventListener('click', (event) => {
    if (event.defaultPrevented || event.button !== 0) return;
    if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
    const anchor = event.target instanceof Element && event.target.closest('a[href]');
    // Chrome saves these, and opens no tab.
    if (!anchor || (anchor.hasAttribute('download') && anchor.origin === location.origin)) return;
    const target = anchor.getAttribute('target') || document.querySelector('base[target]')?.getAttribute('target');
    if (!openInBackground(anchor.getAttribute('href'), target)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }, true);

  const nativeOpen = window.open;
  // A popup with features stays native: sign-in and payment popups talk to their opener.
  Reflect.set(window, 'open', function (...args) {
    const [address, target, features] = args;
    return !features && openInBackground(address, target) ? null : nativeOpen.apply(this, args);
  });

  const nativePrint = window.print;
  // Only the user can answer Chrome's print preview, and no agent hears of it: each of its steps would hang until then.
  Reflect.set(window, 'print', () => {
    if (confirm('This page wants to print. "OK" opens a preview that only a person at the screen can answer.')) nativePrint.call(window);
  });
})()`;
