import { createElectronHost } from '@ostral/host/electron/electron-host';
import { readHostOptions } from './host-options';
import { launch } from './launch';

// Not awaited: Electron becomes ready only after this module has been evaluated.
void launch(createElectronHost(readHostOptions(import.meta.dirname)));
