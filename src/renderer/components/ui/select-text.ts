/** As the `ref` of a field: its text is selected when it appears, so that typing replaces it. */
export function selectText(field: HTMLInputElement | null): void {
  field?.select()
}
