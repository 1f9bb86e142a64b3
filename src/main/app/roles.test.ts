import { expect, test } from 'vitest'
import { resolveUserDataDir } from './roles'

test.each([
  [{}, true, null],
  [{}, false, '/data/Nuv Dev'],
  [{ NUV_E2E_MODE: 'yes' }, false, null],
  [{ NUV_E2E_USER_DATA_DIR: '' }, true, null],
  [{ NUV_E2E_USER_DATA_DIR: '/run' }, false, '/run'],
  [{ NUV_DEALER_HELPER_SOCKET: '/s' }, true, '/data/nuv-dealer-helper'],
  [{ NUV_DEALER_HELPER_PARENT_PID: '' }, false, '/data/Nuv Dev Dealer'],
  [{ NUV_DEALER_HELPER_SOCKET: '/s', NUV_E2E_USER_DATA_DIR: '/run' }, false, '/run/nuv-dealer-helper'],
])('with %o (packaged: %s) the user data is in %s', (env, isPackaged, folder) =>
  expect(resolveUserDataDir({ env, isPackaged, appDataDir: '/data' })).toBe(folder),
)
