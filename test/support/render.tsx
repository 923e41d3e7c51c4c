import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { onTestFinished, vi } from 'vitest'
import type { HostChannels, KorvaneBridge } from '#types/bridge.ts'

export interface RenderedPage {
  /** The control whose name or text this is; fails when there is none. */
  control(name: string): HTMLElement
  click(name: string): Promise<void>
  /** Types into the field as a user does. */
  fill(name: string, text: string): Promise<void>
  press(key: string, fields?: KeyboardEventInit): Promise<void>
  render(element: ReactNode): Promise<void>
  /** All that can be read on the page. */
  text(): string
}

/** Shows a part of the page until the test ends. */
export async function renderPage(element: ReactNode): Promise<RenderedPage> {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  onTestFinished(async () => {
    await act(async () => root.unmount())
    container.remove()
  })

  // What the page puts off until the event is over has happened, too.
  const actAndSettle = (action: () => void) =>
    act(async () => {
      action()
      await new Promise((resolve) => setTimeout(resolve))
    })
  const control = (name: string) => {
    const controls = [...document.body.querySelectorAll<HTMLElement>('button, input, textarea, a, [role]')]
    const found = controls.find((control) => nameOf(control) === name)
    if (!found) throw new Error(`No control “${name}” in: ${document.body.innerHTML}`)
    return found
  }
  const page: RenderedPage = {
    control,
    click: (name) => actAndSettle(() => control(name).click()),
    fill: (name, text) =>
      actAndSettle(() => {
        const field = control(name) as HTMLInputElement
        // React watches the field's own setter.
        Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text)
        field.dispatchEvent(new Event('input', { bubbles: true }))
      }),
    press: (key, fields) =>
      actAndSettle(() => {
        const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...fields })
        // The simulated page takes every Alt for AltGraph.
        event.getModifierState = () => false
        ;(document.activeElement ?? document.body).dispatchEvent(event)
      }),
    render: (element) => actAndSettle(() => root.render(element)),
    text: () => document.body.textContent ?? '',
  }
  await page.render(element)
  return page
}

function nameOf(control: HTMLElement): string {
  const labels = 'labels' in control ? (control as HTMLInputElement).labels : null
  return (
    control.getAttribute('aria-label') ??
    labels?.[0]?.textContent ??
    control.getAttribute('placeholder') ??
    control.textContent ??
    ''
  ).trim()
}

/** Stands for the desktop's bridge until the test file ends. What isn't given fails when it is called. */
export function stubBridge(functions: Partial<KorvaneBridge>, channels: Partial<HostChannels> = {}): void {
  vi.stubGlobal('korvane', functions)
  vi.stubGlobal('hostChannels', { platform: 'linux', ...channels })
}
