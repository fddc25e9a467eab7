/// <reference types="vite/client" />
// Templates use Vant's components without importing them.
/// <reference types="vant" />

/** Version of the installed app, such as "2.79.0". */
declare const __APP_VERSION__: string
