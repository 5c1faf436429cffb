import { existsSync } from 'node:fs';
import { join } from 'node:path';

// `npm run package`. Builds that are given OSTRAL_UPDATE_FEED_URL update themselves from it.
const feedUrl = process.env.OSTRAL_UPDATE_FEED_URL;

/** A Windows build without a Git of its own uses the one that the user has installed. */
function portableGitResources() {
  const folder = process.env.OSTRAL_PORTABLE_GIT_DIR;
  if (!folder) return [];
  // electron-builder would only warn of a missing folder, and finish the package without it.
  const missing = ['bin/bash.exe', 'cmd/git.exe'].find((file) => !existsSync(join(folder, file)));
  if (missing) throw new Error(`OSTRAL_PORTABLE_GIT_DIR is not a portable Git: ${folder} has no ${missing}`);
  return [{ from: folder, to: 'runtime/vendor/portable-git' }];
}

/**
 * @type {import('electron-builder').Configuration}
 * @public electron-builder loads it.
 */
export default {
  appId: 'app.ostral.desktop',
  productName: 'Ostral',
  directories: { output: 'release', buildResources: 'resources' },
  extraMetadata: { main: 'dist/app/electron-main.js' },
  files: [
    'dist/app/**',
    '!**/*.map',
    '!dist/app/compile-cache',
    '!**/node_modules/@anthropic-ai/claude-agent-sdk-*/**',
  ],
  extraResources: [
    {
      from: `node_modules/@anthropic-ai/claude-agent-sdk-${process.platform}-${process.arch}`,
      to: 'runtime/vendor/claude',
    },
  ],
  // Child processes run the agent engine and the helper scripts, and cannot read an archive.
  asar: false,
  npmRebuild: false,
  protocols: [{ name: 'Ostral', schemes: ['ostral'] }],
  publish: feedUrl ? { provider: 'generic', url: feedUrl } : null,
  mac: {
    target: ['dmg', 'zip'],
    category: 'public.app-category.productivity',
    // A signed build is refused the microphone, Apple events and contacts unless it is entitled to them.
    entitlements: 'native/entitlements.plist',
    entitlementsInherit: 'native/entitlements.plist',
    extendInfo: {
      NSMicrophoneUsageDescription: 'Ostral uses the microphone for dictation.',
      NSAppleEventsUsageDescription: 'Ostral works with Messages, Notes and Contacts when you ask it to.',
      NSContactsUsageDescription: 'Ostral reads your contacts to address the messages that you approve.',
    },
  },
  win: { target: 'nsis', extraResources: portableGitResources() },
  linux: { target: 'AppImage', category: 'Utility', artifactName: 'Ostral-x64.AppImage' },
};
