/*
 * Starts the page. The three followers subscribe before the first render, so the light or dark
 * class is already set when something is drawn, and they run for as long as the page does.
 */
import { MotionConfig } from 'motion/react';
import { createRoot } from 'react-dom/client';
import { followHeartbeatState } from '../heartbeat/heartbeat-state';
import { FloatingSpriteApp } from './floating-sprite-app';
import { followColorScheme } from './follow-color-scheme';
import { followSpriteWindow } from './sprite-store';

followColorScheme();
followHeartbeatState();
followSpriteWindow();

const container = document.getElementById('root');
if (!container) throw new Error('Root element #root not found');
createRoot(container).render(
  <MotionConfig reducedMotion="user">
    <FloatingSpriteApp />
  </MotionConfig>,
);
