import { createChromiumHost } from '@ostral/host/chromium/chromium-host';
import { readHostOptions } from './host-options';
import { launch } from './launch';

void launch(createChromiumHost(readHostOptions(import.meta.dirname)));
