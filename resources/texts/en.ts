<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en" sourcelanguage="en">
<context>
    <name>keys</name>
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
        <source>Icecast backup</source>
        <translation>http://dir.xiph.org/yp.xml</translation>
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
</context>
</TS>
