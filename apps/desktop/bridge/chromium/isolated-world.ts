// Runs in a world of its own, which alone can reach the host.
import { isOwnPage } from './bridge-settings';
import { serveBridge } from './serve-bridge';
import { installWindowBehaviour } from './window-behaviour';

if (isOwnPage) {
  serveBridge();
  installWindowBehaviour();
}
