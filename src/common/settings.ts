// These lie by subject now; this file goes when nothing imports it any more.
export * from './about'
export * from './flagNames'
export * from './rights'
export * from './services'
