import type { Component } from 'vue'

// A folder with a component of its own name is a page; each is loaded when it is first opened.

const files = import.meta.glob<{ default: Component }>('./*/*/*.vue')

export const pages = Object.fromEntries(
  Object.entries(files).flatMap(([path, load]) => {
    const [, folder, file] = path.match(/(\w+)\/(\w+)\.vue$/)!
    return folder === file ? [[file!, load]] : []
  }),
)
