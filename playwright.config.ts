import { defineConfig } from '@playwright/test'
import { findBrowser } from './scripts/browser.mjs'

/**
 * Browser features that are switched off. The first two render parts of the browser window that tests don't need, and took
 * half of the time. The third starts a process for the next tab in advance, also after the last one. The others are the
 * defaults of Playwright, which this list replaces.
 */
const unused = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'AimEnabled',
  'PreconnectToSearch',
]

export default defineConfig<{ sendsLocalFields: boolean }>({
  testDir: 'tests',
  outputDir: process.env.DIST ? `${process.env.DIST}-results` : 'test-results',
  fullyParallel: true,
  workers: 4,
  forbidOnly: !!process.env.CI,
  retries: process.env.CI ? 1 : 0,
  // Long enough for a machine that is busy with other work.
  timeout: 90_000,
  expect: { timeout: 15_000 },
  reporter: process.env.CI ? 'line' : 'list',
  projects: [
    { name: 'local' },
    // The app has to work with the remote services, too, which don't send all fields of the local service.
    { name: 'remote', grep: /@remote/, use: { sendsLocalFields: false } },
  ],
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    contextOptions: { reducedMotion: 'reduce' },
    actionTimeout: 15_000,
    launchOptions: {
      executablePath: findBrowser(),
      args: [
        `--disable-features=${unused.join()}`,
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--no-first-run',
      ],
    },
  },
})
