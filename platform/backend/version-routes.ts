import { compareVersions } from '#shared/updates/compare-versions'
import { Refusal } from './http/refusal'
import type { Routes } from './http/routes'
import { releaseNotes } from './pages/release-notes'
import type { BackendSettings, Release } from './settings'

/** Routes that tell the newest version of the application, and whether an older one may still be used. */
export function versionRoutes(settings: BackendSettings): Routes {
  return {
    'GET /v1/version/check': ({ query }) => {
      const { release } = settings
      // Make the application ask the update host: this back end came with it and knows no newer version.
      if (!release) throw new Refusal(404, 'unknown_release', 'Ask the update host.')
      const current = query.get('current_version') ?? ''
      const isNewer = isLower(current, release.latest_version)
      return {
        json: {
          update_available: isNewer,
          update_required:
            isLower(current, release.min_supported_version) || (isNewer && release.force_upgrade),
          latest_version: release.latest_version,
          download_url: release.download_url,
          release_notes: release.release_notes,
        },
      }
    },
    'GET /releases/version-meta.json': () => {
      const release = settings.release ?? firstRelease
      return { json: { platforms: { windows: release, macos: release } } }
    },
    // The local back end offers no signed packages. The application only finds here that it is up to date.
    'GET /releases/feed.json': () => ({
      json: { version: (settings.release ?? firstRelease).latest_version, packages: {} },
    }),
  }
}

const firstRelease: Release = {
  latest_version: releaseNotes[0]!.version,
  min_supported_version: '0.0.0',
  force_upgrade: false,
  download_url: '',
  release_notes: '',
}

const isLower = (version: string, than: string) => compareVersions(version, than) < 0
