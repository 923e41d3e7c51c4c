import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Gateway } from '#main/base/gateway.ts'
import { setGlobalGatewayInstance } from '#main/base/gateway-slot.ts'
import { SystemConfigStore } from '#main/database/system-config-store.ts'
import { provideTemporaryHome } from '#test/support/config-store.ts'
import { serveToPage } from '#test/support/window-calls.ts'
import { toolConfigOperations } from './tool-config.ts'

provideTemporaryHome()
const call = serveToPage(toolConfigOperations)

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())
afterEach(() => {
  setGlobalGatewayInstance(undefined)
  vi.restoreAllMocks()
})

test('a failure leaves no tool switched on that was switched off', async () => {
  const reloadToolConfig = vi.fn()
  setGlobalGatewayInstance({ reloadToolConfig } as Partial<Gateway> as Gateway)
  const save = (disabledTools: unknown) =>
    call('tool-config:disabled:save', { disabledTools: disabledTools as string[] })

  expect(await save(['bash', 'browser'])).toEqual({ success: true })
  expect(reloadToolConfig).toHaveBeenCalledOnce()
  for (const unusable of [undefined, 'bash', ['memory', { name: 'bash' }]]) {
    expect(await save(unusable)).toMatchObject({ success: false })
  }
  expect(await call('tool-config:disabled:get')).toEqual({
    success: true,
    disabledTools: ['bash', 'browser'],
  })
  expect(reloadToolConfig).toHaveBeenCalledOnce()
  expect(await save([])).toEqual({ success: true })
  expect(SystemConfigStore.getInstance().getDisabledTools()).toEqual([])
})

test('unusable profiles are refused with what they lack, and the stored ones stay', async () => {
  const profile = { model: 'm', apiUrl: 'https://tool.example', apiKey: 'key' }
  expect(await call('image-tool-config:profiles:save', { profiles: [profile] })).toEqual({ success: true })
  expect(await call('image-tool-config:profiles:save')).toEqual({
    success: false,
    error: '至少需要保留一个生图工具配置。',
  })
  expect(await call('video-tool-config:profiles:save', { profiles: [{ ...profile, apiKey: ' ' }] })).toEqual({
    success: false,
    error: '视频配置「m」API Key 不能为空。',
  })
  expect(await call('image-tool-config:profiles:get')).toMatchObject({
    profiles: [{ name: 'm', isDefault: true }],
  })
})
