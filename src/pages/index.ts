import type { Component } from 'vue'

// A page is a folder with a component of the same name: `pages/bills/billDetail/billDetail.vue`. Each page is loaded when it
// is opened for the first time.

const files = import.meta.glob<{ default: Component }>('./*/*/*.vue')

/** Functions that load the component of a page, by its name. */
export const pages = Object.fromEntries(
  Object.entries(files).flatMap(([path, load]) => {
    const [, folder, file] = path.match(/(\w+)\/(\w+)\.vue$/)!
    return folder === file ? [[file!, load]] : []
  }),
)
