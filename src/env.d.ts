/// <reference types="vite/client" />
// Templates use Vant's components without importing them.
/// <reference types="vant" />

/** The installed app's version text. */
declare const __APP_VERSION__: string
