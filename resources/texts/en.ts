<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en" sourcelanguage="en">
<context>
    <name>keys</name>
    <message>
        <source>Unfaithful representation</source>
        <translation>This format cannot keep everything</translation>
    </message>
    <message>
        <source>Unfaithful representation proceed</source>
        <translation>This format cannot keep everything. Save anyway?</translation>
    </message>
    <message>
        <source>Message for long record.</source>
        <translation>Shorten it, or insert a disc with more free space.</translation>
    </message>
    <message>
        <source>aac </source>
        <translation>AAC</translation>
    </message>
    <message>
        <source>alac</source>
        <translation>Apple Lossless</translation>
    </message>
    <message>
        <source>.mp3</source>
        <translation>MP3</translation>
    </message>
    <message>
        <source>wmav1</source>
        <translation>Windows Media Audio 1</translation>
    </message>
    <message>
        <source>wmav2</source>
        <translation>Windows Media Audio 2</translation>
    </message>
    <message>
        <source>Really Import Raw</source>
        <translation>Import files as raw data?</translation>
    </message>
    <message>
        <source>Import Raw Explanation</source>
        <translation>Raw import takes every byte for sound and pays no attention to the file&apos;s format. Sound files are opened with &quot;Open&quot;.</translation>
    </message>
    <message>
        <source>Error file dumping</source>
        <translation>The recording could not be saved to &apos;%1&apos;.</translation>
    </message>
    <message>
        <source>An error occured while reading the file.</source>
        <translation>An error occurred while reading the file.</translation>
    </message>
    <message>
        <source>MergeTrack</source>
        <translation>Merge Tracks</translation>
    </message>
    <message>
        <source>MergePrevious</source>
        <translation>Merge with Previous Track</translation>
    </message>
    <message>
        <source>MergeNext</source>
        <translation>Merge with Next Track</translation>
    </message>
    <message>
        <source>Smart Editing status changed</source>
        <translation>Smart edits have changed since this sound was copied. Paste anyway?</translation>
    </message>
    <message>
        <source>Smart Edit explanation</source>
        <translation>The copy carries another margin for cross-fades than this track uses. Its ends may be audible. Copy the sound again to avoid this.</translation>
    </message>
    <message>
        <source>Export to iTunes Library</source>
        <translation>Add to Music Library</translation>
    </message>
    <message>
        <source>Adding the file to iTunes failed</source>
        <translation>The sound could not be added to the music library</translation>
    </message>
    <message>
        <source>Please ensure that iTunes is configured</source>
        <translation>Add this sound to the music library?</translation>
    </message>
    <message>
        <source>iTunes warning</source>
        <translation>It becomes an M4A file in your folder for music, where music programs find it.</translation>
    </message>
    <message>
        <source>The directory %1 could not be created!</source>
        <translation>The folder %1 could not be created.</translation>
    </message>
    <message>
        <source>Make sure that you have sufficient privileges to write to this location.</source>
        <translation>Choose a folder in which you may write.</translation>
    </message>
    <message>
        <source>Audio Units</source>
        <translation>Effect Units</translation>
    </message>
    <message>
        <source>Audio Unit %1</source>
        <translation>Effect Unit %1</translation>
    </message>
    <message>
        <source>Audio Units Rack</source>
        <translation>Effect Unit Rack</translation>
    </message>
    <message>
        <source>Apply Audio Unit %1</source>
        <translation>Apply Effect Unit %1</translation>
    </message>
    <message>
        <source>Apply Audio Units Rack</source>
        <translation>Apply Effect Unit Rack</translation>
    </message>
    <message>
        <source>The Audio Unit %1 could not be loaded.</source>
        <translation>The effect unit %1 could not be loaded.</translation>
    </message>
    <message>
        <source>The Audio Unit %1 has crashed.</source>
        <translation>The effect unit %1 has crashed.</translation>
    </message>
    <message>
        <source>This does not seem to be a valid Audio Units preset file</source>
        <translation>This does not seem to be a preset file of an effect unit</translation>
    </message>
    <message>
        <source>The Audio Unit is not installed</source>
        <translation>The effect %1 is not installed</translation>
    </message>
    <message>
        <source>The Audio Units are not installed</source>
        <translation>The effects %1 are not installed</translation>
    </message>
    <message>
        <source>Maybe 32-Bit only.</source>
        <translation>It may have been removed.</translation>
    </message>
    <message>
        <source>Make sure that it is installed in the Audio/Plug-Ins/Components folder of your Library</source>
        <translation>Install it, then try again.</translation>
    </message>
    <message>
        <source>Recording task</source>
        <translation>Recording &apos;%1&apos;</translation>
    </message>
    <message>
        <source>Launchagent explanation</source>
        <translation>Planned recordings take place only while Velmora Pro is running.</translation>
    </message>
    <message>
        <source>Schedule too recent</source>
        <translation>This time has passed</translation>
    </message>
    <message>
        <source>Schedule explanation</source>
        <translation>Choose a later time, or let the recording repeat.</translation>
    </message>
    <message>
        <source>Select a file first!</source>
        <translation>The recording has no name</translation>
    </message>
    <message>
        <source>Explanation filename</source>
        <translation>Enter a name for its file.</translation>
    </message>
    <message>
        <source>Recording in progress edit!</source>
        <translation>This recording is running</translation>
    </message>
    <message>
        <source>Explanation recording edit</source>
        <translation>It must end before you can change it. What has been recorded is saved.</translation>
    </message>
    <message>
        <source>Continue rec</source>
        <translation>Keep Recording</translation>
    </message>
    <message>
        <source>Abort rec</source>
        <translation>Stop Recording</translation>
    </message>
    <message>
        <source>Recording scheduled!</source>
        <translation>A recording is about to start</translation>
    </message>
    <message>
        <source>Scheduled recording</source>
        <translation>Quit anyway?</translation>
    </message>
    <message>
        <source>Explanation recording</source>
        <translation>If you quit, it ends now and is saved. Quit anyway?</translation>
    </message>
    <message>
        <source>IceCast</source>
        <translation>Icecast Directory</translation>
    </message>
    <message>
        <source>IceCast not found</source>
        <translation>The station directory cannot be reached</translation>
    </message>
    <message>
        <source>IceCastError</source>
        <translation>Your own stations still work. (%1)</translation>
    </message>
    <message>
        <source>Icecast unreachable</source>
        <translation>The directory does not answer.</translation>
    </message>
    <message>
        <source>Icecast backup</source>
        <translation>http://dir.xiph.org/yp.xml</translation>
    </message>
    <message>
        <source>Cannot play AAC</source>
        <translation>AAC streams are not supported.</translation>
    </message>
    <message>
        <source>No decoder found</source>
        <translation>The format of this stream is unknown.</translation>
    </message>
    <message>
        <source>Streaming error</source>
        <translation>The station cannot be played</translation>
    </message>
    <message>
        <source>Connecting to stream.</source>
        <translation>Waiting for sound.</translation>
    </message>
    <message>
        <source>Test the stream first!</source>
        <translation>This station has not been tested</translation>
    </message>
    <message>
        <source>Name the stream first!</source>
        <translation>This station has no name</translation>
    </message>
    <message>
        <source>Unknown Type</source>
        <translation>Unknown format</translation>
    </message>
    <message>
        <source>Unknown Genre</source>
        <translation>No Genre</translation>
    </message>
    <message>
        <source>TestExplanation</source>
        <translation>The test starts now. It finds out the stream&apos;s format and its name.</translation>
    </message>
    <message>
        <source>NameExplanation</source>
        <translation>The name is shown in the list of stations.</translation>
    </message>
    <message>
        <source>An error occured while downloading the manual: </source>
        <translation>An error occurred while downloading the manual: </translation>
    </message>
    <message>
        <source>Make sure that Preview is installed on your system.</source>
        <translation>Install a program that shows PDF files.</translation>
    </message>
    <message>
        <source>Explanation outdated manual</source>
        <translation>Your manual belongs to an older version.</translation>
    </message>
    <message>
        <source>Explanation download</source>
        <translation>The manual is not on this computer yet.</translation>
    </message>
    <message>
        <source>Explanation new version</source>
        <translation>There is a revised manual.</translation>
    </message>
    <message>
        <source>Corrupted version info file.</source>
        <translation>The update server sent no valid answer.</translation>
    </message>
    <message>
        <source>Install error</source>
        <translation>The new version could not be installed</translation>
    </message>
    <message>
        <source>Abort installation</source>
        <translation>You can go on using this version.</translation>
    </message>
    <message>
        <source>Unexpectedly quit</source>
        <translation>Velmora Pro quit unexpectedly</translation>
    </message>
    <message>
        <source>Crash explanation</source>
        <translation>A report helps to mend the fault. You see it before it is sent.</translation>
    </message>
    <message>
        <source>Explanation report</source>
        <translation>Your report is on its way.</translation>
    </message>
    <message>
        <source>QMHighQuality-Name</source>
        <translation>Sample rate conversion quality</translation>
    </message>
    <message>
        <source>QMHighQuality-Desc</source>
        <translation>From 1 (fast) to 5 (best).</translation>
    </message>
    <message>
        <source>QMMaxRAMUsage-Name</source>
        <translation>Memory for sound data (MB)</translation>
    </message>
    <message>
        <source>QMMaxRAMUsage-Desc</source>
        <translation>More than this is kept in temporary files.</translation>
    </message>
    <message>
        <source>QMMaxThreadsBatch-Name</source>
        <translation>Files processed at once</translation>
    </message>
    <message>
        <source>QMMaxThreadsBatch-Desc</source>
        <translation>The most that a batch works on together. 0 uses every processor core.</translation>
    </message>
    <message>
        <source>QMMinSizeView-Name</source>
        <translation>Least height of a track</translation>
    </message>
    <message>
        <source>QMMinSizeView-Desc</source>
        <translation>Tracks that do not fit are reached by scrolling.</translation>
    </message>
    <message>
        <source>QMCanZoomNew-Name</source>
        <translation>Zoom the spectrum with the mouse wheel</translation>
    </message>
    <message>
        <source>QMCanZoomNew-Desc</source>
        <translation>Otherwise turning the wheel scrolls it.</translation>
    </message>
    <message>
        <source>QMZoomInsertion-Name</source>
        <translation>Zoom around the insertion point</translation>
    </message>
    <message>
        <source>QMZoomInsertion-Desc</source>
        <translation>Otherwise the place under the pointer stays where it is.</translation>
    </message>
    <message>
        <source>QMDisplayFollowsPlayback-Name</source>
        <translation>Follow playback</translation>
    </message>
    <message>
        <source>QMDisplayFollowsPlayback-Desc</source>
        <translation>The window scrolls along with the playback position.</translation>
    </message>
    <message>
        <source>QMAlwaysShowPlayback-Name</source>
        <translation>Always show the play head</translation>
    </message>
    <message>
        <source>QMAlwaysShowPlayback-Desc</source>
        <translation>Also while nothing plays.</translation>
    </message>
    <message>
        <source>QMInvertScrollingBehaviour-Name</source>
        <translation>Zoom with the plain wheel</translation>
    </message>
    <message>
        <source>QMInvertScrollingBehaviour-Desc</source>
        <translation>Ctrl with the wheel then scrolls.</translation>
    </message>
    <message>
        <source>QMAverageDisplay-Name</source>
        <translation>Draw average levels</translation>
    </message>
    <message>
        <source>QMAverageDisplay-Desc</source>
        <translation>The waveform shows average levels instead of peaks.</translation>
    </message>
    <message>
        <source>QMSpaceBarRewinds-Name</source>
        <translation>Rewind when playback stops</translation>
    </message>
    <message>
        <source>QMSpaceBarRewinds-Desc</source>
        <translation>The space bar stops and returns to the start.</translation>
    </message>
    <message>
        <source>QMEditPreviewSize-Name</source>
        <translation>Length of edit previews (s)</translation>
    </message>
    <message>
        <source>QMEditPreviewSize-Desc</source>
        <translation>How much is heard before and after an edit.</translation>
    </message>
    <message>
        <source>QMRecordImmediately-Name</source>
        <translation>Record at once</translation>
    </message>
    <message>
        <source>QMRecordImmediately-Desc</source>
        <translation>Recording begins one second after its panel opens.</translation>
    </message>
    <message>
        <source>QMUpdateDisplayAfterRecording-Name</source>
        <translation>Show new recordings</translation>
    </message>
    <message>
        <source>QMUpdateDisplayAfterRecording-Desc</source>
        <translation>The window scrolls to what was just recorded.</translation>
    </message>
    <message>
        <source>QMSelectAfterRecording-Name</source>
        <translation>Select new recordings</translation>
    </message>
    <message>
        <source>QMSelectAfterRecording-Desc</source>
        <translation>Otherwise the insertion point is set behind them.</translation>
    </message>
    <message>
        <source>QMDateRounding-Name</source>
        <translation>Round planned times (min)</translation>
    </message>
    <message>
        <source>QMDateRounding-Desc</source>
        <translation>New timers and schedules begin at a multiple of this.</translation>
    </message>
    <message>
        <source>QMRemoveSchedules-Name</source>
        <translation>Remove past schedules</translation>
    </message>
    <message>
        <source>QMRemoveSchedules-Desc</source>
        <translation>Planned recordings leave the list when they are over.</translation>
    </message>
    <message>
        <source>QMNameTracks-Name</source>
        <translation>Number split files</translation>
    </message>
    <message>
        <source>QMNameTracks-Desc</source>
        <translation>Files made by Split get a track number and a title.</translation>
    </message>
    <message>
        <source>QMCreateIndexPoints-Name</source>
        <translation>Write CD index points</translation>
    </message>
    <message>
        <source>QMCreateIndexPoints-Desc</source>
        <translation>Markers inside a track become index points.</translation>
    </message>
    <message>
        <source>QMParseFileExtensions-Name</source>
        <translation>Filter file extensions</translation>
    </message>
    <message>
        <source>QMParseFileExtensions-Desc</source>
        <translation>The file filter of batches also looks at extensions.</translation>
    </message>
    <message>
        <source>QMDenoisingSensitivity-Name</source>
        <translation>Denoising strength</translation>
    </message>
    <message>
        <source>QMDenoisingSensitivity-Desc</source>
        <translation>Higher values remove more noise, and more of the sound.</translation>
    </message>
    <message>
        <source>QMDenoisingType-Name</source>
        <translation>Smooth denoising</translation>
    </message>
    <message>
        <source>QMDenoisingType-Desc</source>
        <translation>Fewer artifacts, less precise removal.</translation>
    </message>
    <message>
        <source>QMDenoisingAlgorithm-Name</source>
        <translation>Older denoising method</translation>
    </message>
    <message>
        <source>QMDenoisingAlgorithm-Desc</source>
        <translation>Treats all channels alike.</translation>
    </message>
    <message>
        <source>QMOldPitchSpeed-Name</source>
        <translation>Quick method for pitch and speed</translation>
    </message>
    <message>
        <source>QMOldPitchSpeed-Desc</source>
        <translation>Always, whatever quality is chosen.</translation>
    </message>
    <message>
        <source>QMGenericAUView-Name</source>
        <translation>Plain views for effect units</translation>
    </message>
    <message>
        <source>QMGenericAUView-Desc</source>
        <translation>Shows sliders instead of a unit&apos;s own window.</translation>
    </message>
    <message>
        <source>QMNumberHarmonics-Name</source>
        <translation>Harmonics in the spectrum</translation>
    </message>
    <message>
        <source>QMNumberHarmonics-Desc</source>
        <translation>How many lines mark the harmonics of a frequency.</translation>
    </message>
    <message>
        <source>QMRealTimeTop-Name</source>
        <translation>Keep live analysis on top</translation>
    </message>
    <message>
        <source>QMRealTimeTop-Desc</source>
        <translation>Analysis windows stay above all others.</translation>
    </message>
    <message>
        <source>QMGridStatus-Name</source>
        <translation>Grid of the live waveform</translation>
    </message>
    <message>
        <source>QMGridStatus-Desc</source>
        <translation>0 full grid, 1 lanes only, 2 none.</translation>
    </message>
    <message>
        <source>QMGetICY-Name</source>
        <translation>Ask stations for titles</translation>
    </message>
    <message>
        <source>QMGetICY-Desc</source>
        <translation>Titles of radio streams are shown and become markers.</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>–</translation>
    </message>
    <message>
        <source>Install VVD...</source>
        <translation>Install Recording Output...</translation>
    </message>
    <message>
        <source>Uninstall VVD...</source>
        <translation>Remove Recording Output...</translation>
    </message>
    <message>
        <source>Install VVD</source>
        <translation>Install</translation>
    </message>
    <message>
        <source>Remove VVD</source>
        <translation>Remove</translation>
    </message>
    <message>
        <source>VVD is not installed</source>
        <translation>The recording output is not installed</translation>
    </message>
    <message>
        <source>VVD was successfully installed!</source>
        <translation>The recording output is installed</translation>
    </message>
    <message>
        <source>Installation of VVD failed</source>
        <translation>The recording output could not be installed</translation>
    </message>
    <message>
        <source>Do you really wish to remove VVD?</source>
        <translation>Remove the recording output?</translation>
    </message>
    <message>
        <source>VVD was successfully removed!</source>
        <translation>The recording output has been removed</translation>
    </message>
    <message>
        <source>Removal of VVD failed</source>
        <translation>The recording output could not be removed</translation>
    </message>
    <message>
        <source>Record To New Track...</source>
        <translation>Record to New Track...</translation>
    </message>
    <message>
        <source>Record To New File...</source>
        <translation>Record to New File...</translation>
    </message>
    <message>
        <source>Please flatten it first to a single track.</source>
        <translation>It has several tracks. “Bounce Document” in the menu “Track” makes one of them.</translation>
    </message>
    <message>
        <source>The record is too long for this CD!</source>
        <translation>The sound is too long for this disc.</translation>
    </message>
    <message>
        <source>Loading the launch agent failed!</source>
        <translation>Planned recordings cannot start Velmora Pro</translation>
    </message>
    <message>
        <source>Open in application</source>
        <translation>No folder: open in a window</translation>
    </message>
    <message>
        <source>Recording in progress!</source>
        <translation>A recording is running</translation>
    </message>
    <message>
        <source>Wait for sound</source>
        <translation>Waiting for sound</translation>
    </message>
</context>
<context>
    <name>channels</name>
    <message>
        <source>fl</source>
        <translation>Front Left</translation>
    </message>
    <message>
        <source>fr</source>
        <translation>Front Right</translation>
    </message>
    <message>
        <source>bl</source>
        <translation>Back Left</translation>
    </message>
    <message>
        <source>br</source>
        <translation>Back Right</translation>
    </message>
    <message>
        <source>c</source>
        <translation>Center</translation>
    </message>
    <message>
        <source>lfr</source>
        <translation>Low Frequency</translation>
    </message>
</context>
<context>
    <name>QMVelmoraFormat</name>
    <message>
        <source>Velmora</source>
        <translation>Velmora Document</translation>
    </message>
</context>
<context>
    <name>QMRecordingScheduler</name>
    <message>
        <source>Filename</source>
        <translation>Recording</translation>
    </message>
</context>
</TS>
