import { existsSync } from 'node:fs';
import { join } from 'node:path';

// `npm run package`. Builds that are given OSTRAL_UPDATE_FEED_URL update themselves from it.
const feedUrl = process.env.OSTRAL_UPDATE_FEED_URL;

const CALENDARS_USAGE = 'Ostral works with your calendars when you ask it to.';
const REMINDERS_USAGE = 'Ostral works with your reminders when you ask it to.';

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
 * Without a certificate, an ad hoc signature lets macOS run a downloaded copy and show its notifications. But macOS
 * replaces an application only by one of the same signer, which such a build does not have, so it gets no feed.
 */
const macSignature = process.env.CSC_LINK || process.env.CSC_NAME ? {} : { identity: '-', publish: null };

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
    ...macSignature,
    // A signed build is refused the microphone, Apple events, contacts and calendars unless it is entitled to them, and
    // reminders with the calendars. An ad hoc signature also takes the one for libraries, to load Electron's own.
    entitlements: 'native/entitlements.plist',
    entitlementsInherit: 'native/entitlements.plist',
    extendInfo: {
      NSMicrophoneUsageDescription: 'Ostral uses the microphone for dictation.',
      NSAppleEventsUsageDescription: 'Ostral works with Messages, Notes and Contacts when you ask it to.',
      NSContactsUsageDescription: 'Ostral reads your contacts to address the messages that you approve.',
      // The second of each pair is asked for since macOS 14.
      NSCalendarsUsageDescription: CALENDARS_USAGE,
      NSCalendarsFullAccessUsageDescription: CALENDARS_USAGE,
      NSRemindersUsageDescription: REMINDERS_USAGE,
      NSRemindersFullAccessUsageDescription: REMINDERS_USAGE,
    },
  },
  win: { target: 'nsis', extraResources: portableGitResources() },
  linux: { target: 'AppImage', category: 'Utility', artifactName: 'Ostral-x64.AppImage' },
};
