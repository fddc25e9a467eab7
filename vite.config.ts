import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import components from 'unplugin-vue-components/vite'
import { type Plugin, defineConfig } from 'vite'
import app from './package.json' with { type: 'json' }
import { hashSources } from './scripts/hashSources.mjs'
import { generateTypes } from './scripts/names.mjs'

const service = `http://127.0.0.1:${process.env.PORT ?? 8400}`

const names: Plugin = {
  name: 'names',
  buildStart: generateTypes,
  watchChange: (_, { event }) => void (event !== 'update' && generateTypes()),
}

/** Matches stylesheets, also those of packages and components. */
const styles = { id: /\.css($|\?)/ }

/** Moves the icon font out of the stylesheet into a file of its own, because pages wait for stylesheets. */
const iconFont: Plugin = {
  name: 'icon-font',
  apply: 'build',
  enforce: 'pre',
  transform: {
    filter: styles,
    handler: (code) =>
      code.replace(/data:font\/woff2[^,]*,([\w+/=]+)/g, (_, font: string) => {
        writeFileSync('node_modules/icons.woff2', font, 'base64')
        return '/node_modules/icons.woff2'
      }),
  },
}

/** Moves the stylesheet behind the content of `index.html`, so that this content is shown without waiting for it. */
const stylesLast: Plugin = {
  name: 'styles-last',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const styles = html.match(/<link rel="stylesheet"[^>]*>/)?.[0]
      return styles && html.replace(styles, '').replace('</body>', `${styles}</body>`)
    },
  },
}

/** Replaces `width < 360px` in media queries, which browsers of 2022 don't support. */
const narrowScreens: Plugin = {
  name: 'narrow-screens',
  apply: 'build',
  transform: {
    filter: styles,
    handler: (code) => code.replace(/@media \((width|height) < (\w+)\)/g, '@media not all and (min-$1: $2)'),
  },
}

/**
 * Downloads all files that a page needs before it imports them. If an import fails because of the network, most browsers
 * don't try that file again until the app is reloaded. During the start of the app, files are imported directly, which is
 * faster.
 */
const fetchFirst: Plugin = {
  name: 'fetch-first',
  apply: 'build',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler(code) {
      const link = 'const link = document.createElement("link");'
      if (!code.includes(link)) this.error('The bundler preloads in another way than it did.')
      return code.replace(
        link,
        `if (!isCss) {
          if (document.getElementById('start')) return void import(/* @vite-ignore */ dep.href).catch(() => {});
          if (dep.href === import.meta.url) return;
          return fetch(dep.href).then((file) => file.ok ? file.blob() : Promise.reject(new Error(dep.href + ' ' + file.status)));
        }
        ${link}`,
      )
    },
  },
}

/**
 * Compresses the files once, instead of for each request. The file `whole` is written last and says what was built: a full
 * disk or a killed process can leave an incomplete build.
 */
const compressed: Plugin = {
  name: 'compressed',
  writeBundle({ dir }, bundle) {
    for (const name of Object.keys(bundle))
      if (/\.(js|css)$/.test(name)) {
        const path = join(dir!, name)
        writeFileSync(`${path}.gz`, gzipSync(readFileSync(path), { level: 9 }))
      }
    writeFileSync(join(dir!, 'whole'), hashSources())
  },
}

export default defineConfig({
  // Vant's components are used in templates without an import. Their styles are loaded with them.
  plugins: [
    vue(),
    components({ dirs: [], dts: false, resolvers: [VantResolver()] }),
    names,
    iconFont,
    stylesLast,
    narrowScreens,
    fetchFirst,
    compressed,
  ],
  define: { __APP_VERSION__: JSON.stringify(app.version) },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  server: { port: 8401, proxy: { '^/(\\w+\\.ashx|files/|amap/)': { target: service } } },
  // `DIST` sets another output folder, so that several people can build in one working tree.
  build: {
    target: ['es2022', 'ios15.4'],
    modulePreload: {
      polyfill: false,
      // Also preloads files that have no imports themselves.
      resolveDependencies: (file, all, { hostType }) => (all.length || hostType === 'html' ? all : [file]),
    },
    chunkSizeWarningLimit: 700,
    outDir: process.env.DIST || 'dist',
    emptyOutDir: true,
    rolldownOptions: {
      checks: { bundlerTimings: false },
      output: {
        // Code that many pages share is bundled into a few files, because each request takes time on a slow network.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 2 },
            { name: 'blocks', minShareCount: 40, priority: 1 },
            { name: 'shared', minShareCount: 10 },
          ],
        },
      },
    },
  },
})
