import { lazy, Suspense, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { loadedCode } from '../base/loaded-code'
import { UpdateToastBridge } from './UpdateToastBridge'

const ReleaseNotesDialog = lazy(
  loadedCode(async () => ({
    default: (await import('./release-notes/ReleaseNotesDialog')).ReleaseNotesDialog,
  })),
)

/** Tells what the updater does, and after an update what is new. */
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
