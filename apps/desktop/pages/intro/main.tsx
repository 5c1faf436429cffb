import { MotionConfig } from 'motion/react';
import { createRoot } from 'react-dom/client';
import { IntroOverlay } from './intro-overlay';
import { readIntroParams } from './intro-params';

// This page starts no theme store, and nothing of it is painted before this line.
document.documentElement.classList.add(matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');

const container = document.getElementById('root');
if (!container) throw new Error('Root element #root not found');
createRoot(container).render(
  <MotionConfig reducedMotion="user">
    <IntroOverlay params={readIntroParams(location.search)} />
  </MotionConfig>,
);
