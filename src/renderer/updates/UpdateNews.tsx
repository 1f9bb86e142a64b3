/*
 * Connects the update toasts with the release notes dialog. The bridge reports a version, which is
 * kept as state and opens the dialog; closing it clears the version and dismisses the notice
 * through the desktop API.
 */
import { lazy, Suspense, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { loadedCode } from '../base/loaded-code'
import { UpdateToastBridge } from './UpdateToastBridge'

/**
 * `lazy` expects a module with a default export, so the named component is passed on as `default`.
 */
const ReleaseNotesDialog = lazy(
  loadedCode(async () => ({
    default: (await import('./release-notes/ReleaseNotesDialog')).ReleaseNotesDialog,
  })),
)

/** Shows toasts about updates and, at the first start after one, the release notes. */
export function UpdateNews() {
  const api = useDesktopApi()
  const [newVersion, setNewVersion] = useState('')
  const close = () => {
    setNewVersion('')
    void api.dismissUpdateNotice()
  }
  return (
    <>
      <UpdateToastBridge onReleaseNote={setNewVersion} />
      {newVersion && (
        <Suspense>
          <ReleaseNotesDialog initialVersion={newVersion} onClose={close} />
        </Suspense>
      )}
    </>
  )
}
