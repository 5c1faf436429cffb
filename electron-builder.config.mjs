// `npm run package`. Builds that are given OSTRAL_UPDATE_FEED_URL update themselves from it.
const feedUrl = process.env.OSTRAL_UPDATE_FEED_URL;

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
  win: { target: 'nsis' },
  linux: { target: 'AppImage', category: 'Utility', artifactName: 'Ostral-x64.AppImage' },
};
