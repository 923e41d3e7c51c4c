import express, { type Router } from 'express'
import { AgentApiError } from './errors.ts'
import { getClientIp, log } from './request-log.ts'
import { identifyRequests, respondWithFields } from './respond.ts'
import { readCurrentToken, regenerateToken } from './token.ts'

/** Shows and renews the token. It asks for none itself: mount it behind a login. */
export function createAgentApiAdminRouter(): Router {
  const router = express.Router()
  router.use(identifyRequests(getClientIp))
  router.get(
    '/token',
    respondWithFields('INTERNAL_ERROR', (_request, context) => {
      const token = readCurrentToken()
      if (!token) throw new AgentApiError('INTERNAL_ERROR', 'Agent API token 文件不存在或读取失败')
      log(context, '✅ 返回当前 token')
      return { token }
    }),
  )
  router.post(
    '/token/refresh',
    respondWithFields('INTERNAL_ERROR', (_request, context) => {
      const token = regenerateToken()
      log(context, '✅ token 已刷新')
      return { token }
    }),
  )
  return router
}
