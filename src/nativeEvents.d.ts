import 'vue'

declare module 'vue' {
  /** Native events that templates may listen to on any component. They bubble up to its root element. */
  interface AllowedComponentProps {
    onFocusin?: (event: FocusEvent) => void
    onFocusout?: (event: FocusEvent) => void
    onInput?: (event: Event) => void
    onKeydown?: (event: KeyboardEvent) => void
  }
}
