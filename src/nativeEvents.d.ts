import 'vue'

declare module 'vue' {
  /** What happens inside a component reaches its element. */
  interface AllowedComponentProps {
    onFocusin?: (event: FocusEvent) => void
    onFocusout?: (event: FocusEvent) => void
    onInput?: (event: Event) => void
    onKeydown?: (event: KeyboardEvent) => void
  }
}
