import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import components from 'unplugin-vue-components/vite'
import { type Plugin, defineConfig } from 'vite'
import app from './package.json' with { type: 'json' }
import { generateTypes } from './scripts/names.mjs'

const service = `http://127.0.0.1:${process.env.PORT ?? 8400}`

const names: Plugin = {
  name: 'names',
  buildStart: generateTypes,
  watchChange: (_, { event }) => void (event !== 'update' && generateTypes()),
}

/** The styles of a component, of a package or of a file by itself. */
const styles = { id: /\.css($|\?)/ }

/**
 * The icon font comes inside the styles, which a page waits for; as a file of its own nothing does. Like all that changes
 * what a file holds, this comes before the file is named by it: phones keep a name's content for good.
 */
const iconFont: Plugin = {
  name: 'icon-font',
  apply: 'build',
  transform: {
    filter: styles,
    handler(code) {
      return code.replace(/data:font\/woff2[^,]*,([\w+/=]+)/g, (_, font: string) => {
        const source = Buffer.from(font, 'base64')
        return `__VITE_ASSET__${this.emitFile({ type: 'asset', name: 'icons.woff2', source })}__`
      })
    },
  },
}

/** The styles come after what `index.html` shows by itself, which doesn't wait for them then. */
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

/** What holds below a width is written as phones of 2022 understand it, the smallest among them. */
const narrowScreens: Plugin = {
  name: 'narrow-screens',
  apply: 'build',
  transform: {
    filter: styles,
    handler: (code) => code.replace(/@media \((width|height) < (\w+)\)/g, '@media not all and (min-$1: $2)'),
  },
}

/**
 * All that a page's code imports is fetched before any of it is imported. Once an import has failed, as in a dead spot, most
 * browsers ask no server for that file again until the whole app is loaded anew. While the app starts nobody has entered
 * anything yet: then the imports themselves are the fetching, which is sooner.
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
 * Code is compressed once, here, and not for every phone that asks for it. What is written last says that all is there: a
 * full disk or the end of the process may leave any part of a build, which would be taken for the app.
 */
const compressed: Plugin = {
  name: 'compressed',
  writeBundle({ dir }, bundle) {
    for (const name of Object.keys(bundle))
      if (/\.(js|css)$/.test(name)) {
        const path = join(dir!, name)
        writeFileSync(`${path}.gz`, gzipSync(readFileSync(path), { level: 9 }))
      }
    writeFileSync(join(dir!, 'whole'), '')
  },
}

export default defineConfig({
  // Templates use Vant's components (<van-button>) as they are; each brings its own styles along.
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
  // DIST: another place for the built app, for several people at work in one tree.
  build: {
    target: ['es2022', 'ios15.4'],
    modulePreload: {
      polyfill: false,
      // Also what imports nothing itself is fetched first.
      resolveDependencies: (file, all, { hostType }) => (all.length || hostType === 'html' ? all : [file]),
    },
    chunkSizeWarningLimit: 700,
    outDir: process.env.DIST || 'dist',
    emptyOutDir: true,
    rolldownOptions: {
      checks: { bundlerTimings: false },
      output: {
        // What many pages share travels in a few files: over a slow network each request costs more than its bytes.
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
