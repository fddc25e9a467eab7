import { hashFiles } from '../service/core/hashFiles.mjs'

/** Returns a hash of everything from which the app is built. */
export const hashSources = () =>
  hashFiles(['src', 'public', 'index.html', 'package-lock.json', 'vite.config.ts', '.env', '.env.local'])
